import { reactive } from 'vue'
import type { Screen } from '../../shell/navigation'
import { fileHost, listOf } from '../../shell/server'
import type { ReceivedEnquiry } from '../../trade/quotation/record'
import { heard } from '../../trade/quotation/shown'
import { askLines, askPapers } from '../api'

/** A file that explains what is wanted. */
export interface Paper {
  name: string
  /** Nothing when its address leads nowhere that may be opened. */
  url?: string
}

/** An enquiry in a store's inbox, with what the list doesn't carry. */
export interface ShownEnquiry extends ReceivedEnquiry {
  papers: Paper[]
}

export function showReceived(screen: Screen, sent: ReceivedEnquiry): ShownEnquiry {
  const enquiry = reactive<ShownEnquiry>({ ...sent, details: listOf(sent.details), papers: [] })
  void heard(screen, () => askLines(sent.id)).then((answer) => {
    if (answer?.data?.length) enquiry.details = answer.data
  })
  void heard(screen, () => askPapers(sent.id)).then((answer) => {
    enquiry.papers = answer?.data?.map(({ name }) => paperAt(String(name))) ?? []
  })
  return enquiry
}

/** The file host puts 18 characters before a file's own name. */
function paperAt(address: string): Paper {
  const name = address.replace(/.*\//s, '').slice(18)
  const url = URL.canParse(address, fileHost) ? new URL(address, fileHost) : undefined
  return { name, url: url && /^https?:$/.test(url.protocol) ? url.href : undefined }
}
