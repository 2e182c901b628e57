import { reactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { fileHost, listOf } from '../../shell/server'
import type { ReceivedEnquiry } from '../../trade/quotation/record'
import { askAttachments, askEnquiryLines } from '../api'

/** A file that explains what is wanted. */
export interface Attachment {
  name: string
  /** Nothing when its address leads nowhere that may be opened. */
  url?: string
}

/** An enquiry in a store's inbox, with what the list doesn't carry. */
export interface ShownEnquiry extends ReceivedEnquiry {
  attachments: Attachment[]
}

export function useShownEnquiries() {
  const retry = useRetry('aloud')
  return (sent: ReceivedEnquiry): ShownEnquiry => {
    const enquiry = reactive<ShownEnquiry>({ ...sent, details: listOf(sent.details), attachments: [] })
    void retry(() => askEnquiryLines(sent.id)).then((response) => {
      if (response?.data?.length) enquiry.details = response.data
    })
    void retry(() => askAttachments(sent.id)).then((response) => {
      enquiry.attachments = response?.data?.map(({ name }) => attachmentAt(String(name))) ?? []
    })
    return enquiry
  }
}

/** The file host puts 18 characters before a file's own name. */
function attachmentAt(address: string): Attachment {
  const name = address.replace(/.*\//s, '').slice(18)
  const url = URL.canParse(address, fileHost) ? new URL(address, fileHost) : undefined
  return { name, url: url && /^https?:$/.test(url.protocol) ? url.href : undefined }
}
