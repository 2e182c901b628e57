import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, type HeaderSet, server, uri } from '../shell/server'
import { type Company, NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../shell/signed_in_user'
import type { CertRecord } from './materials/fields'

// What is asked about the certification of companies. `ask…` only reads; everything else changes something.

// ---- By a transfer, the older way ----

/** An application of the older kind: an amount that comes to the company's account proves that it is its own. */
export interface TransferApplication {
  id: number
  /** 1 draft, 2 in review, 3 the amount is awaited, 4 certified, -1 refused, -2 lapsed, -3 frozen. */
  identify_state: number
  /** Markup. */
  refuse_details?: string
  /** Until when the draft, or the amount, is waited for. */
  at_ltm_expired?: number
  /** When the review has ended. */
  at_ltm_commit?: number
  company_name?: string
  tel?: string
  bank_name?: string
  bank_card_id?: string
  company_address?: string
  id_division?: string | number
  type?: number
}

/** Where the certification of somebody's company stands. */
export interface CertState {
  /** There is one once it is certified. */
  company?: Company | null
  /** His application; none yet. */
  cert?: TransferApplication | null
}

/** Its code can come as a text: what was proved would read as a wrong amount. */
const withState = <Told extends Pick<TransferApplication, 'identify_state'>>(told: Told | null | undefined) =>
  told && { ...told, identify_state: Number(told.identify_state) }

export async function askCertState(header?: HeaderSet): Promise<ApiResponse<CertState> | undefined> {
  const response = await server.get<never, CertState>('/cert/state', {}, { header })
  return response && { ...response, data: { company: response.company, cert: withState(response.cert) } }
}

/** Whether a name for a company, which may hold a slash, is taken: `is_exist`. */
export const askCompanyNameTaken = (name: string) =>
  server.get<never, { is_exist?: boolean }>(uri`/cert/check/company/${{ name }}`)

/** The same again changes nothing: there is one draft. */
export const saveDraft = (application: object) =>
  server.post<{ id?: number } | null>('/cert/draft', { ...application }, { header: 'cookie' })
export const applyForCert = (application: object) =>
  verifyIfLost(server.post('/cert/apply', { ...application }, { header: 'cookie' }), async () =>
    mapIfSuccess(await askCertState(), (now) => !!now!.company || [2, 3].includes(now!.cert?.identify_state ?? 0)),
  )

type Proved = Pick<TransferApplication, 'identify_state' | 'at_ltm_commit'>
/** Proves the account by the amount that has come there, in yuan as it was typed. */
export async function verifyAmount(id: number | undefined, money_to_verify: string, header?: HeaderSet) {
  const response = await verifyIfLost(
    server.post<Proved | null>('/cert/config/money', { id, money_to_verify }, { header }),
    async (): Promise<Proved | false> => {
      const { company, cert } = (await askCertState())?.data ?? {}
      if (company) return { identify_state: 4 }
      return cert?.identify_state === -3 && cert
    },
  )
  return response && { ...response, data: withState(response.data) }
}

// ---- Through the partner bank ----

/** What was handed in, and what has become of it; `null` as long as nothing has been saved. */
export async function askCertRecord(): Promise<OrNotKnown<CertRecord | null>> {
  const response = await server.post<CertRecord | null>('/zj/unfinish/cert')
  return readOrNotKnown(response, ({ res, data }) => (res === 's' && data && typeof data === 'object' ? data : null))
}

export interface SavedCertRecord {
  txSN?: string
  idcard_valid?: string
  cert_valid?: string
  imageCollectionTxSN?: string
}
/** Saved again, it is the same file. */
export const saveCertRecord = (file: Record<string, unknown>) =>
  server.post<SavedCertRecord | null>('/zj/add/update/cert', file)

/** A set of photos, which gets a serial of its own. */
export const sendPhotos = (set: object) =>
  server.post<{ code?: string; txSN?: string; message?: string } | null>('/zj/files', { ...set })
export const askPhotos = (serial: string) =>
  server.post<{ imageInfos?: { imageType?: string; imageContent?: string }[] } | null>(uri`/zj/files/${serial}`)

/** Hands in what has been saved. Its answer says in several ways that it went well, or why not. */
export const submitCertRecord = (txSN: string) =>
  verifyIfLost(
    server.post<{ code?: string; message?: string } | string | null>('/zj/submit/cert', { txSN }),
    async () => {
      const file = await askCertRecord()
      return file !== NOT_KNOWN && ['20', '30'].includes(String(file?.status)) && 'ok'
    },
  )

/** Whether the contract with the bank is signed. The server looks it up there, and brings the company's record up to date. */
export async function askContractSigned(): Promise<OrNotKnown<boolean>> {
  const response = await server.post<{ code?: string; status?: string } | null>('/zj/query/sign')
  return readOrNotKnown(response, ({ data }) => String(data?.code) === '2000' && String(data?.status) === '20')
}
