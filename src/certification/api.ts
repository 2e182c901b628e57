import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, type HeaderSet, server, uri } from '../shell/server'
import { type Company, NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../shell/signed_in_user'
import type { CertRecord } from './materials/fields'

// Requests for the certification of companies. Functions named `ask…` only load data; all others change data on the
// servers.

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
  /** Deadline for submitting the draft (state 1), or for entering the amount (state 3). */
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
  /** The user's application for certification by a small bank transfer, if there is one. */
  cert?: TransferApplication | null
}

/**
 * Converts `identify_state` to a number, because the servers may send it as text. The app compares the state with the
 * number 4 (certified): a text would never match, and a correct amount would look wrong.
 */
const withNumericState = <Told extends Pick<TransferApplication, 'identify_state'>>(told: Told | null | undefined) =>
  told && { ...told, identify_state: Number(told.identify_state) }

export async function askCertState(header?: HeaderSet): Promise<ApiResponse<CertState> | undefined> {
  const response = await server.get<never, CertState>('/cert/state', {}, { header })
  return response && { ...response, data: { company: response.company, cert: withNumericState(response.cert) } }
}

/** Asks whether a company name is taken (`is_exist`). `{ name }` makes `uri` encode slashes in the name. */
export const askCompanyNameTaken = (name: string) =>
  server.get<never, { is_exist?: boolean }>(uri`/cert/check/company/${{ name }}`)

/**
 * Saves the draft of an application. After a lost response, the request can be sent again without a check: there is
 * only one draft, which it overwrites.
 */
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

/** Loads the company data that the user has saved, and the state of their review; `null` if he hasn't saved any. */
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
/**
 * Saves the company data for the certification. After a lost response, the request can be sent again without a check,
 * because it overwrites the same record.
 */
export const saveCertRecord = (file: Record<string, unknown>) =>
  server.post<SavedCertRecord | null>('/zj/add/update/cert', file)

/**
 * Uploads the photos of all required documents at once. The response contains the serial number of this set of photos
 * (`txSN`).
 */
export const sendPhotos = (set: object) =>
  server.post<{ code?: string; txSN?: string; message?: string } | null>('/zj/files', { ...set })
export const askPhotos = (serial: string) =>
  server.post<{ imageInfos?: { imageType?: string; imageContent?: string }[] } | null>(uri`/zj/files/${serial}`)

/** Submits the saved company data for review. A successful response has the data "ok" or the `code` 2000. */
export const submitCertRecord = (txSN: string) =>
  verifyIfLost(
    server.post<{ code?: string; message?: string } | string | null>('/zj/submit/cert', { txSN }),
    async () => {
      const file = await askCertRecord()
      return file !== NOT_KNOWN && ['20', '30'].includes(String(file?.status)) && 'ok'
    },
  )

/**
 * Returns whether the company has signed its contract with the partner bank. Also makes the server update the company's
 * record.
 */
export async function askContractSigned(): Promise<OrNotKnown<boolean>> {
  const response = await server.post<{ code?: string; status?: string } | null>('/zj/query/sign')
  return readOrNotKnown(response, ({ data }) => String(data?.code) === '2000' && String(data?.status) === '20')
}
