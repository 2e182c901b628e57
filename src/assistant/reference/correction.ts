/** A mistake that the user has reported in a document, which the assistant used for an answer. */
export interface Correction {
  id: number
  /** The user's comment. `position.content` is the passage that the comment refers to. */
  raw_content: string
  position?: { content?: string }
  /** 0: under review, 1: accepted, 2: rejected. */
  status: number
  create_time: number
}

export interface NewCorrection {
  document_id?: string
  file_id?: string
  /** The id of the attachment that is wrong (the service calls it a paragraph); empty for the document itself. */
  paragraph_id: string
  raw_content: string
  /** The passage that the correction refers to. */
  position: { content?: string; start?: number; end?: number; type?: string }
}
