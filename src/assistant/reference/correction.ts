/** What somebody has found wrong in a document that an answer drew on. */
export interface Correction {
  id: number
  /** What he wrote, and to which words. */
  raw_content: string
  position?: { content?: string }
  /** 0 under review, 1 accepted, 2 not accepted. */
  status: number
  create_time: number
}

export interface NewCorrection {
  document_id?: string
  file_id?: string
  /** An attachment's id; empty for the document itself. */
  paragraph_id: string
  raw_content: string
  /** What it refers to. */
  position: { content?: string; start?: number; end?: number; type?: string }
}
