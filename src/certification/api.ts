import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, type HeaderSet, server, uri } from '../shell/server'
import { type Company, NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../shell/signed_in_user'
import type { CertRecord } from './materials/fields'

// Requests for the certification of companies. Functions called `ask…` load data, all others change some.

// ---- Certification by a small bank transfer (the older way) ----

/**
 * Application for certification by transfer: the platform sends a small amount to the company's bank account. By typing
 * this amount into the app, the user proves that the account is his company's.
 */
export interface TransferApplication {
  id: number
  /** 1: draft, 2: in review, 3: waiting for the amount, 4: certified, -1: refused, -2: expired, -3: frozen. */
  identify_state: number
  /** Reason for a refusal, in HTML. */
  refuse_details?: string
  /** Deadline for submitting the draft, or for entering the amount. */
  at_ltm_expired?: number
  /** Time at which the review ended. */
  at_ltm_commit?: number
  company_name?: string
  tel?: string
  bank_name?: string
  bank_card_id?: string
  company_address?: string
  id_division?: string | number
  type?: number
}

/** Certification state of the user's company. */
export interface CertState {
  /** The company, once it is certified. */
  company?: Company | null
  /** The user's application, if there is one. */
  cert?: TransferApplication | null
}

/**
 * Converts `identify_state` to a number. The servers may send a text, which never equals 4 (certified), so a correct
 * amount would look wrong.
 */
const withNumericState = <Told extends Pick<TransferApplication, 'identify_state'>>(told: Told | null | undefined) =>
  told && { ...told, identify_state: Number(told.identify_state) }

export async function askCertState(header?: HeaderSet): Promise<ApiResponse<CertState> | undefined> {
  const response = await server.get<never, CertState>('/cert/state', {}, { header })
  return response && { ...response, data: { company: response.company, cert: withNumericState(response.cert) } }
}

/** Asks whether a company name is taken (`is_exist`). The name may contain a slash, which `{ name }` encodes. */
export const askCompanyNameTaken = (name: string) =>
  server.get<never, { is_exist?: boolean }>(uri`/cert/check/company/${{ name }}`)

/** Saves the draft. This can safely be repeated, because there is only one draft. */
export const saveDraft = (application: object) =>
  server.post<{ id?: number } | null>('/cert/draft', { ...application }, { header: 'cookie' })
export const applyForCert = (application: object) =>
  verifyIfLost(server.post('/cert/apply', { ...application }, { header: 'cookie' }), async () =>
    mapIfSuccess(await askCertState(), (now) => !!now!.company || [2, 3].includes(now!.cert?.identify_state ?? 0)),
  )

type Proved = Pick<TransferApplication, 'identify_state' | 'at_ltm_commit'>
/** Submits the amount that the company's account has received, in yuan as the user typed it. */
export async function verifyAmount(id: number | undefined, money_to_verify: string, header?: HeaderSet) {
  const response = await verifyIfLost(
    server.post<Proved | null>('/cert/config/money', { id, money_to_verify }, { header }),
    async (): Promise<Proved | false> => {
      const { company, cert } = (await askCertState())?.data ?? {}
      if (company) return { identify_state: 4 }
      return cert?.identify_state === -3 && cert
    },
  )
  return response && { ...response, data: withNumericState(response.data) }
}

// ---- Certification through the partner bank ----

/** Loads the user's saved materials and the state of their review; `null` if nothing has been saved. */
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
/** Saves the materials. This can safely be repeated, because it updates the same record. */
export const saveCertRecord = (file: Record<string, unknown>) =>
  server.post<SavedCertRecord | null>('/zj/add/update/cert', file)

/** Uploads a set of photos. The response has the serial number of the set (`txSN`). */
export const sendPhotos = (set: object) =>
  server.post<{ code?: string; txSN?: string; message?: string } | null>('/zj/files', { ...set })
export const askPhotos = (serial: string) =>
  server.post<{ imageInfos?: { imageType?: string; imageContent?: string }[] } | null>(uri`/zj/files/${serial}`)

/** Submits the saved materials for review. The server reports success by the data "ok" or by `code` 2000. */
export const submitCertRecord = (txSN: string) =>
  verifyIfLost(
    server.post<{ code?: string; message?: string } | string | null>('/zj/submit/cert', { txSN }),
    async () => {
      const file = await askCertRecord()
      return file !== NOT_KNOWN && ['20', '30'].includes(String(file?.status)) && 'ok'
    },
  )

/** Returns whether the bank contract is signed. Also makes the server update the company's record. */
export async function askContractSigned(): Promise<OrNotKnown<boolean>> {
  const response = await server.post<{ code?: string; status?: string } | null>('/zj/query/sign')
  return readOrNotKnown(response, ({ data }) => String(data?.code) === '2000' && String(data?.status) === '20')
}
