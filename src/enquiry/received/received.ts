import { reactive } from 'vue'
import { useLookUp } from '../../shell/load'
import { fileHost, listOf } from '../../shell/server'
import type { ReceivedEnquiry } from '../../trade/quotation/record'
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

export function useReceived() {
  const lookUp = useLookUp('aloud')
  return (sent: ReceivedEnquiry): ShownEnquiry => {
    const enquiry = reactive<ShownEnquiry>({ ...sent, details: listOf(sent.details), papers: [] })
    void lookUp(() => askLines(sent.id)).then((answer) => {
      if (answer?.data?.length) enquiry.details = answer.data
    })
    void lookUp(() => askPapers(sent.id)).then((answer) => {
      enquiry.papers = answer?.data?.map(({ name }) => paperAt(String(name))) ?? []
    })
    return enquiry
  }
}

/** The file host puts 18 characters before a file's own name. */
function paperAt(address: string): Paper {
  const name = address.replace(/.*\//s, '').slice(18)
  const url = URL.canParse(address, fileHost) ? new URL(address, fileHost) : undefined
  return { name, url: url && /^https?:$/.test(url.protocol) ? url.href : undefined }
}
