import { extractRows, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, retryOnce, server, uri } from '../shell/server'
import { type OrNotKnown, readOrNotKnown } from '../shell/signed_in_user'
import type { FoundProspect, Id, Prospect, ProspectDetail } from './companies/company'
import type { GroupMail, Industry, RegionFilter } from './companies/mail_recipients'
import type { DayCount, IndustryCount } from './mail_centre/mail_counts'
import type { MailRecord, Recipient } from './mail_centre/sent_mails'
import type { Letter, Template } from './mails/templates'
import type { Plan } from './plans/plans'
import type { PricePoint, SearchCount } from './price_index/index_figures'
import type { PriceRecord } from './price_index/records'

// Requests about prospects (companies that may need the user's parts), mails to them, and the price index. Exported
// functions named `ask…` only load data. The other exported functions change data on the server.

/** One page of a list. `totalCount` is the number of rows on all pages together. */
interface Page<Row> {
  list?: Row[]
  totalCount?: number
  totalPage?: number
}
interface Paging {
  currentPage: number
  pageSize: number
}

// ---- Companies ----

export const askProspects = (query: { name: string } & Industry & RegionFilter & Paging) =>
  server.post<Page<FoundProspect>>('/epc/search', { ...query })
/** Loads the full record of a company, for its detail screen. */
export const askProspectDetail = (id: Id) => server.post<ProspectDetail>(uri`/epc/detail/${id}`)
/** Loads a company with its contacts, for the mail screens and the list of favourites. */
export const askProspect = (id: Id) => server.post<Prospect>(uri`/epc/store/detail/${id}`)

/** Loads how many e-mail addresses a company has. A mail to the company is paid for once per address. */
export async function askEmailCount(id: Id): Promise<OrNotKnown<number>> {
  const response = await retryOnce(() => server.post<number>(uri`/epc/get/${id}`))
  return readOrNotKnown(response?.res === 's' ? response : undefined, ({ data }) => Number(data) || 0)
}

/** Loads the industries or, with the id of an industry, its sub-industries. */
export const askIndustries = (parentId: Id = 0) =>
  server.list<{ id: Id; name: string }>(uri`/anon/epc/get/prods/${parentId}`)

/** An entry in the user's list of favourites. The company's other data are loaded separately, by `askProspect`. */
interface FavouriteRecord {
  id_epc: number
  latest_send?: number | string | null
}
/** Loads the user's favourites, at most `size` of them. */
export const askFavourites = (size: number) => server.get<Page<FavouriteRecord>>('/epc/store/list', { page: 1, size })

export async function askIsFavourite(id: Id): Promise<OrNotKnown<boolean>> {
  const response = await server.get(uri`/epc/get/store/${id}`)
  return readOrNotKnown(response?.res === 's' ? response : undefined, ({ data }) => !!data)
}
export const setFavourite = (id: Id, on: boolean) =>
  verifyIfLost(
    server.post(on ? uri`/epc/store/${id}` : uri`/epc/cancel/store/${id}`),
    async () => (await askIsFavourite(id)) === on,
  )

// ---- Mail templates ----

export const askTemplates = () => server.list<Template>('/epcmail/templates')
export const askTemplate = (id: Id) => server.get<Template | null>(uri`/epcmail/template/${id}`)

const hasSameText = (stored: Partial<Letter> | null | undefined, { subject, body }: Letter) =>
  stored?.subject === subject && stored.body === body

export const addTemplate = (letter: Letter) =>
  verifyIfLost(server.post('/epcmail/add/template', { ...letter }), async () =>
    (await askTemplates())?.data?.some((template) => hasSameText(template, letter)),
  )
export const changeTemplate = (template: Template) =>
  verifyIfLost(server.post('/epcmail/update/template', { ...template }), async () =>
    hasSameText((await askTemplate(template.id))?.data, template),
  )
export const deleteTemplate = (id: Id) =>
  verifyIfLost(server.get(uri`/epcmail/del/template/${id}`), async () => {
    const left = (await askTemplates())?.data
    return !!left && !left.some((template) => String(template.id) === String(id))
  })

// ---- Mails ----

/**
 * Loads the mails sent since `ltm_create`, newest first. If `has_click` is 1, loads only mails in which a recipient has
 * shown interest. If `prod` isn't empty, loads only mails to this industry.
 */
export const askMails = (query: { ltm_create: number; has_click: 0 | 1; prod: string } & Paging) =>
  server.post<Page<MailRecord>>('/epcmail/mail', { ...query })
export const askMail = (id: Id) => server.get<Letter | null>(uri`/epcmail/mail/${id}`)
/** Loads the companies that a group mail (one mail to many companies) was sent to. */
export const askRecipients = (id_mail: Id) =>
  server.post<Page<Omit<Recipient, 'id'>>>('/epcmail/logs', { currentPage: 1, pageSize: 500, id_mail })
/** Loads the companies that the server suggests for the next mail. `ltm_update`: when each of them last got a mail. */
export const askSuggestedRecipients = () => server.list<{ id_company: Id; ltm_update: number }>('/epcmail/logs/forsend')

const LIMIT = 500
const mailsSince = (ltm_create: number) =>
  askMails({ ltm_create, has_click: 0, prod: '', currentPage: 1, pageSize: LIMIT }).then((response) => response?.data)

export const deleteMail = ({ id_task, ltm_create }: MailRecord) =>
  verifyIfLost(server.post(uri`/epcmail/mail/${id_task}`), async () => {
    const { list, totalCount } = (await mailsSince(ltm_create - 1)) ?? {}
    return !!list && Number(totalCount) <= LIMIT && !list.some((mail) => String(mail.id_task) === String(id_task))
  })

const askLastMails = () =>
  extractRows(askMails({ ltm_create: 0, has_click: 0, prod: '', currentPage: 1, pageSize: 10 }), (data) =>
    listOf(data?.list).map((mail) => ({ ...mail, id: mail.id_task })),
  )

/**
 * Sends a paid mail: to companies (`how` is "1"), to contacts of one company ("2") or to random companies ("random").
 * After a lost response, the mail counts as sent if the server lists it among the user's last ten mails.
 */
function send(
  how: '1' | '2' | 'random',
  { letter, confirmResend }: PaidMail,
  to: object,
  matchesRecipients: (mail: MailRecord) => boolean,
): Promise<ApiResponse | undefined> {
  const { subject, body } = letter
  return verifyAddedIfLost(
    server.post(uri`/epcmail/send/mail/${how}`, { subject, body, ...to }),
    {
      duplicateKey: `mail ${subject} ${body}`,
      ask: askLastMails,
      async matches(mail) {
        if (!matchesRecipients(mail)) return false
        const response = await askMail(mail.id_task)
        return response?.res === 's' ? hasSameText(response.data, { subject, body }) : undefined
      },
    },
    { confirmResend },
  )
}
/** A mail that costs money. If it may already have been sent, `confirmResend` asks whether to send it again. */
export interface PaidMail {
  letter: Letter
  confirmResend: () => Promise<boolean>
}

export const sendToCompanies = (mail: PaidMail, to: { companyIds: Id[]; prod?: string }) =>
  send('1', mail, to, (sent) => !Number(sent.id_company_recv) && Number(sent.total_company) === to.companyIds.length)
export const sendToContacts = (mail: PaidMail, id_company_recv: string, ids_contact: Id[]) =>
  send(
    '2',
    mail,
    { id_company_recv, ids_contact, prod: '' },
    (sent) => String(sent.id_company_recv) === id_company_recv,
  )
/** Sends a mail to `num` companies that the server picks at random. */
export const sendToRandomCompanies = (
  mail: PaidMail,
  { num, youxian, prod_1, prod_2, ...region }: Omit<GroupMail, 'list'>,
) => {
  const { state_1, state_2, id_division } = region
  const where = state_1 ? { state_1 } : state_2 ? { state_2 } : { id_division }
  return send(
    'random',
    mail,
    { ...where, prod_1, prod_2, total: num, hasSend: youxian },
    (sent) => !Number(sent.id_company_recv),
  )
}

/** Numbers of sent mails. Administrators get `list`, with one array per member. Other users get only `selfList`. */
export interface CountsByMember<Count> {
  list?: Count[][]
  selfList?: Count[]
}
/** Loads the numbers of sent mails per day. `own`: only the user's own mails, even if the user is an administrator. */
export const askMailCountsByDay = (own: boolean, from: number, to: number) =>
  server.get<CountsByMember<DayCount>>(
    own ? uri`/epcmail/count/day/user/${from}/${to}` : uri`/epcmail/count/day/${from}/${to}`,
  )
export const askMailCountsByIndustry = (own: boolean) =>
  server.get<CountsByMember<IndustryCount>>(own ? '/epcmail/count/prod/user/' : '/epcmail/count/prod/')

// ---- Plans ----

/**
 * Asks whether the user, or the member with this `uid`, may use prospecting. A refused response means no. For a member,
 * a successful response without `data` means no, too.
 */
export const askProspectingAccess = (uid?: Id) =>
  server.get(uid === undefined ? '/epcorder/identity' : uri`/epcorder/identity/${uid}`)

export const askPriceIndexPlans = () => server.list<Plan>('/icpq/order/metas')
export const askProspectingPlans = () => server.list<Plan>('/epcorder/prices')

/** Returns whether the customer service is still working on the user's latest request for a custom plan. */
export async function askCustomPlan(): Promise<ApiResponse<boolean> | undefined> {
  const response = await server.post<{ state: number }[] | null>('/epcorder/customizes')
  return response && { ...response, data: Number(listOf(response.data).at(-1)?.state) === 1 }
}
export const requestCustomPlan = (plan: object) =>
  verifyIfLost(server.post('/epcorder/add/customize', { ...plan }), async () => (await askCustomPlan())?.data)

// ---- Prices ----

/** Searches the prices of suppliers. Each row of the result is an array with all prices for one part number. */
export const askPriceRecords = (query: { code: string } & Paging) =>
  server.post<Page<PriceRecord[]>>('/icpq/search', { ...query })
/** Loads the median price of a part number, in 1/1,000 yuan. */
export const askMiddlePrice = (code: string) => server.post<number>('/icpq/middle/price', String(code))
export const askPriceRecord = (id: string) => server.get<PriceRecord | null>('/icpq/getbyid', { id })

export const askSearchCounts = (code: string, days: number) =>
  server.list<SearchCount>('/icpq/amount/query/list', { code, days, type: 'DAY' })
export const askBrands = (code: string) => server.list<string>('/icpq/brands', { code })
export const askPricePoints = (query: { code: string; brand: string; validCode: string }) =>
  server.post<{ prices?: PricePoint[] }>('/icpq/search/price/ic', query)
