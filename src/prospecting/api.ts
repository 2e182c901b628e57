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

// What is asked about prospecting companies, the mails to them, and prices. `ask…` only reads; everything else changes
// something.

/** A page of a list, and how much there is of it. */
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
/** All that is known of a company, for its own screen. */
export const askProspectDetail = (id: Id) => server.post<ProspectDetail>(uri`/epc/detail/${id}`)
/** What the mail screens and the favourites show of it. */
export const askProspect = (id: Id) => server.post<Prospect>(uri`/epc/store/detail/${id}`)

/** How many addresses a mail to this company goes to, each of which is paid. */
export async function askEmailCount(id: Id): Promise<OrNotKnown<number>> {
  const response = await retryOnce(() => server.post<number>(uri`/epc/get/${id}`))
  return readOrNotKnown(response?.res === 's' ? response : undefined, ({ data }) => Number(data) || 0)
}

/** The industries, or with an id those below one. */
export const askIndustries = (above: Id = 0) => server.list<{ id: Id; name: string }>(uri`/anon/epc/get/prods/${above}`)

/** As the servers list them: the company itself is asked for once it is shown. */
interface Kept {
  id_epc: number
  latest_send?: number | string | null
}
/** The first ones of the user's favourites. */
export const askFavourites = (size: number) => server.get<Page<Kept>>('/epc/store/list', { page: 1, size })

/** Whether the user keeps this company among his favourites. */
export async function askIsFavourite(id: Id): Promise<OrNotKnown<boolean>> {
  const response = await server.get(uri`/epc/get/store/${id}`)
  return readOrNotKnown(response?.res === 's' ? response : undefined, ({ data }) => !!data)
}
/** Keeps a company among the favourites, or takes it out. */
export const setFavourite = (id: Id, on: boolean) =>
  verifyIfLost(
    server.post(on ? uri`/epc/store/${id}` : uri`/epc/cancel/store/${id}`),
    async () => (await askIsFavourite(id)) === on,
  )

// ---- Templates of mails ----

export const askTemplates = () => server.list<Template>('/epcmail/templates')
export const askTemplate = (id: Id) => server.get<Template | null>(uri`/epcmail/template/${id}`)

const saysSame = (one: Partial<Letter> | null | undefined, { subject, body }: Letter) =>
  one?.subject === subject && one.body === body

export const addTemplate = (letter: Letter) =>
  verifyIfLost(server.post('/epcmail/add/template', { ...letter }), async () =>
    (await askTemplates())?.data?.some((one) => saysSame(one, letter)),
  )
export const changeTemplate = (template: Template) =>
  verifyIfLost(server.post('/epcmail/update/template', { ...template }), async () =>
    saysSame((await askTemplate(template.id))?.data, template),
  )
export const deleteTemplate = (id: Id) =>
  verifyIfLost(server.get(uri`/epcmail/del/template/${id}`), async () => {
    const left = (await askTemplates())?.data
    return !!left && !left.some((one) => String(one.id) === String(id))
  })

// ---- Mails ----

/** Those since a time, of an industry, or in which somebody has shown interest. Newest first. */
export const askMails = (query: { ltm_create: number; has_click: 0 | 1; prod: string } & Paging) =>
  server.post<Page<MailRecord>>('/epcmail/mail', { ...query })
export const askMail = (id: Id) => server.get<Letter | null>(uri`/epcmail/mail/${id}`)
/** The companies that a mail to many went to. */
export const askRecipients = (id_mail: Id) =>
  server.post<Page<Omit<Recipient, 'id'>>>('/epcmail/logs', { currentPage: 1, pageSize: 500, id_mail })
/** Whom the servers suggest for the next mail, and when each had his last one. */
export const askSuggestedRecipients = () => server.list<{ id_company: Id; ltm_update: number }>('/epcmail/logs/forsend')

const MANY = 500
const mailsSince = (ltm_create: number) =>
  askMails({ ltm_create, has_click: 0, prod: '', currentPage: 1, pageSize: MANY }).then((response) => response?.data)

export const deleteMail = ({ id_task, ltm_create }: MailRecord) =>
  verifyIfLost(server.post(uri`/epcmail/mail/${id_task}`), async () => {
    const { list, totalCount } = (await mailsSince(ltm_create - 1)) ?? {}
    return !!list && Number(totalCount) <= MANY && !list.some((mail) => String(mail.id_task) === String(id_task))
  })

const askLastMails = () =>
  extractRows(askMails({ ltm_create: 0, has_click: 0, prod: '', currentPage: 1, pageSize: 10 }), (data) =>
    listOf(data?.list).map((mail) => ({ ...mail, id: mail.id_task })),
  )

/** Sends a mail, each address of which is paid. One whose answer got lost has gone out when it stands among the others. */
function send(
  how: '1' | '2' | 'random',
  { letter, confirmResend }: PaidMail,
  to: object,
  isIt: (mail: MailRecord) => boolean,
): Promise<ApiResponse | undefined> {
  const { subject, body } = letter
  return verifyAddedIfLost(
    server.post(uri`/epcmail/send/mail/${how}`, { subject, body, ...to }),
    {
      duplicateKey: `mail ${subject} ${body}`,
      ask: askLastMails,
      async matches(mail) {
        if (!isIt(mail)) return false
        const told = await askMail(mail.id_task)
        return told?.res === 's' ? saysSame(told.data, { subject, body }) : undefined
      },
    },
    { confirmResend },
  )
}
/** A mail that costs money. `confirmResend`: see `verifyIfLost`. */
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
/** The servers draw so many companies. */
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

/** For each member of a company a list, or one's own. */
export interface CountsByMember<Count> {
  list?: Count[][]
  selfList?: Count[]
}
/** How many mails went out each day, and for each industry. Who isn't an administrator can ask for his `own` alone. */
export const askMailCountsByDay = (own: boolean, from: number, to: number) =>
  server.get<CountsByMember<DayCount>>(
    own ? uri`/epcmail/count/day/user/${from}/${to}` : uri`/epcmail/count/day/${from}/${to}`,
  )
export const askMailCountsByIndustry = (own: boolean) =>
  server.get<CountsByMember<IndustryCount>>(own ? '/epcmail/count/prod/user/' : '/epcmail/count/prod/')

// ---- Plans ----

/** Whether prospecting is open to somebody of the company, or to who is signed in. */
export const askProspectingAccess = (uid?: Id) =>
  server.get(uid === undefined ? '/epcorder/identity' : uri`/epcorder/identity/${uid}`)

export const askPriceIndexPlans = () => server.list<Plan>('/icpq/order/metas')
export const askProspectingPlans = () => server.list<Plan>('/epcorder/prices')

/** Whether the customer service is at the plan made to measure that was asked for last. */
export async function askCustomPlan(): Promise<ApiResponse<boolean> | undefined> {
  const response = await server.post<{ state: number }[] | null>('/epcorder/customizes')
  return response && { ...response, data: Number(listOf(response.data).at(-1)?.state) === 1 }
}
export const requestCustomPlan = (plan: object) =>
  verifyIfLost(server.post('/epcorder/add/customize', { ...plan }), async () => (await askCustomPlan())?.data)

// ---- Prices ----

/** Each is what suppliers asked for one part number. */
export const askPriceRecords = (query: { code: string } & Paging) =>
  server.post<Page<PriceRecord[]>>('/icpq/search', { ...query })
/** What lies between them, in 1/1,000 yuan. */
export const askMiddlePrice = (code: string) => server.post<number>('/icpq/middle/price', String(code))
export const askPriceRecord = (id: string) => server.get<PriceRecord | null>('/icpq/getbyid', { id })

export const askSearchCounts = (code: string, days: number) =>
  server.list<SearchCount>('/icpq/amount/query/list', { code, days, type: 'DAY' })
export const askBrands = (code: string) => server.list<string>('/icpq/brands', { code })
export const askPricePoints = (query: { code: string; brand: string; validCode: string }) =>
  server.post<{ prices?: PricePoint[] }>('/icpq/search/price/ic', query)
