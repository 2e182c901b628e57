import { reactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { fileHost, listOf } from '../../shell/server'
import type { ReceivedEnquiry } from '../../trade/quotation/record'
import { askAttachments, askEnquiryLines } from '../api'

/** A file that the buyer attached to an enquiry. */
export interface Attachment {
  name: string
  /** Undefined if the server sent no valid http or https URL. For safety, the app opens no other URLs. */
  url?: string
}

/** A received enquiry with its attachments, which are loaded separately. */
export interface ShownEnquiry extends ReceivedEnquiry {
  attachments: Attachment[]
}

/** Returns a function that converts a received enquiry for display, and loads its part numbers and attachments. */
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

/**
 * Converts a file's URL into an attachment. Removes the 18 characters that the file host puts before each file name.
 */
function attachmentAt(address: string): Attachment {
  const name = address.replace(/.*\//s, '').slice(18)
  try {
    const { protocol, href } = new URL(address, fileHost)
    return { name, url: /^https?:$/.test(protocol) ? href : undefined }
  } catch {
    return { name, url: undefined } // not a valid URL
  }
}
