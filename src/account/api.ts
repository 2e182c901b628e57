import { extractRows, mapIfSuccess, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, type RequestOptions, server, uri } from '../shell/server'
import { renewSession } from '../shell/session'
import { askSignedInUser, NOT_KNOWN } from '../shell/signed_in_user'

/** One of a company's people, as `/member/list` tells. */
export interface Member {
  uid: string
  uname?: string | null
  /** 1 for the administrator. */
  is_manager: number
  /** 0 invited, 1 joined. */
  user_status: number
  ids_permission?: (number | string)[]
}

/** The people of one's company, and one's own number. */
export interface Members {
  uid?: string
  members: Member[]
}
export async function askMembers(): Promise<ApiResponse<Members> | undefined> {
  const response = await server.get<never, Partial<Members>>('/member/list')
  const members = listOf(response?.members).flatMap((member) =>
    member.uid ? { ...member, user_status: Number(member.user_status) } : [],
  )
  return response && { ...response, data: { uid: response.uid, members } }
}

/** Nobody has to have a name: registration asks for none. */
export const memberName = ({ uname, uid }: Member): string => String(uname ?? '').trim() || String(uid)

/** A right that an administrator can grant. */
export interface Permission {
  role_id: number | string
  role_name_zh: string
}

const FORM = { type: 'form' } as const
const AJAX = { header: 'ajax' } as const
/** Before anybody is signed in there is no session to send along. */
const NOBODY = { header: 'none' } as const

// ---- Signing in ----

/** How often somebody has failed to sign in on this device. */
export const askFailedSignIns = () =>
  server.get<number>('/user/get/error/times', {}, { header: 'cookie', type: 'json', sessionIndependent: true })
/** `valid_code` is read from the picture, once somebody has failed. */
export const signIn = (account: string, password: string, valid_code?: string) =>
  server.post<string>('/user/login', { account, password, valid_code }, NOBODY)
export const signInByCode = (account: string, valid_code: string) =>
  server.post<string>('/user/login/smscode', { account, valid_code }, { header: 'cookie' })
/** A bare number, from which the servers know the app. */
export const askServerTime = async () => (await server.get('/get/biztime', {}, NOBODY)) as number | undefined
export const signInByWechat = (person: { unionid: string; openid: string; nickname: string; appid: number }) =>
  server.post<string>('/user/wechat/app/login', person, NOBODY)
type NewPassword = {
  mobile: string
  sms_code: string
  password: string
  /** Typed once more. */
  password1: string
}
/** An account that is there can't be made again. */
export const register = (account: NewPassword) =>
  verifyIfLost(
    server.post('/user/register', account),
    async () => mapIfSuccess(await askRegistered(account.mobile), (there) => there === '1'),
    undefined,
    { changeKey: `register ${account.mobile}` },
  )

/** Ends the session. The profile does it by a GET, as the servers have it. */
export const logout = (body?: object) => server.post('/user/logout', body && { ...body })
export const logoutFromSettings = () => server.get('/user/logout')

/** Under which name the push service knows the user's device. */
export const askPushClientId = () => server.get<{ cid?: string }>('/getui/get')
export const savePushClientId = (cid: string) => server.post('/getui/add/update', { cid })

// ---- Codes ----

/** Whether somebody is registered with a number: "1" yes, "0" no. "2" is free too, but only to register with. */
export const askRegistered = (phone: string, options: RequestOptions = NOBODY) =>
  server.get<string>(uri`/user/mobile/exist/${phone}`, {}, options)

type Sent = { time?: number }
/** Has a code sent to a number that the user has typed. It is good for this purpose alone. */
export const sendSms = (
  phone: string,
  type: 'login' | 'reg' | 'psw' | 'phone' | 'invite',
  header: 'cookie' | 'ajax' = 'cookie',
) => server.post<never, Sent>('/user/send/sms/codes', { phone, type }, { header, ...FORM })
/** The same to the bound number, which the servers know. */
export const sendOwnSmsCode = (type: 'pay' | 'phone' | 'email' | 'removeuser', header: 'cookie' | 'ajax' = 'ajax') =>
  server.post<never, Sent>('/user/send/reset/sms', { type }, { header, ...FORM })
export const checkOwnSmsCode = (type: 'phone' | 'email', code: string) =>
  server.post(uri`/user/valid/reset/sms?${new URLSearchParams({ type, code })}`, undefined, AJAX)

export const sendBindingMail = (email: string) => server.get(uri`/member/send/${email}/index`)
export const sendResetMail = (email: string) =>
  server.get(uri`/user/reset/psw/send/${email}/index`, {}, { header: 'cookie', ...FORM })

// ---- Passwords ----

export const changePassword = (password: string, password1: string) =>
  server.post('/member/update/psw', { password, password1 }, AJAX)
export const resetPassword = (password: string, password1: string, uid_str?: string) =>
  server.post('/user/reset/psw', { password, password1, uid_str })
export const resetPasswordBySms = (account: NewPassword) => server.post('/user/reset/psw/valid/mobile', account)
/** Whose password is to be changed. */
export const checkResetMail = (email: string, validCode: string) =>
  server.post<never, { uid?: string }>('/user/reset/psw/email/valid', { email, validCode })
export const askSecurityQuestion = (account: string) =>
  server.get(uri`/user/reset/psw/security/get/question?account=${account}`, {}, NOBODY)
export const setPayPassword = (sms_code: string, pay_password: string) =>
  server.post('/member/paysetup', { sms_code, pay_password })

// ---- Oneself ----

export const changeUserName = (uname: string) =>
  verifyIfLost(server.post<string>('/member/update/name', { uname }), async () => {
    const user = await askSignedInUser()
    return user !== NOT_KNOWN && user?.uname === uname && uname
  })
/** Whether the user has this number or address by now. */
async function isBound(kind: 'uphone' | 'uemail', value: string): Promise<boolean> {
  const user = await askSignedInUser()
  return user !== NOT_KNOWN && !!value && user?.[kind] === value
}
/** A first number is bound, a bound one changed. */
export const bindPhone = (mobile: string, sms_code: string, first: boolean) =>
  verifyIfLost(server.post(first ? '/member/bind/phone' : '/member/bindedit/phone', { mobile, sms_code }, AJAX), () =>
    isBound('uphone', mobile),
  )
export const bindEmail = (email: string, validCode: string, first: boolean) =>
  verifyIfLost(server.post(first ? '/member/bindedit/email' : '/member/reset/email', { email, validCode }), () =>
    isBound('uemail', email),
  )
/** The answer is the account as it is now, merged or not. */
export const mergeAccount = (mobile: string, sms_code: string) =>
  verifyIfLost(
    server.post<{ uphone?: string }>('/member/combine/user', { mobile, sms_code }, AJAX),
    async () => (await isBound('uphone', mobile)) && { uphone: mobile },
  )
export const sendRemovalMail = () =>
  server.get<never, Sent>('/user/remove/user/send/email', {}, { header: 'ajax', ...FORM })
/** Once it is gone, nobody gets into it any more. */
export const removeAccount = (smsCode: string, feedBack: string) =>
  verifyIfLost(
    server.post('/user/remove', { smsCode, feedBack }),
    async () => (await askSignedInUser()) === null && !(await renewSession()),
  )

// ---- The company's people ----

export async function askPermissions(): Promise<ApiResponse<Permission[]> | undefined> {
  const response = await server.get<never, { roles?: Permission[] }>('/manager/all/roles')
  return response && { ...response, data: listOf(response.roles) }
}
export const setPermissions = (uid: string, ids_permission: Permission['role_id'][]) =>
  verifyIfLost(server.post('/manager/edit/member', { ids_permission, uid }), async () => {
    const now = (await memberOf(uid))?.ids_permission
    return now && String(now.map(Number).sort()) === String(ids_permission.map(Number).sort())
  })
export const removeMember = (uid: string) =>
  verifyIfLost(server.post('/manager/del/member', String(uid)), async () => (await memberOf(uid)) === null)
/** Who has no account yet gets one with this name and password. The invited stand among the members at once. */
export const inviteMember = (smsCode: string, invited: { account: string; init_psw?: string; uname?: string }) =>
  verifyAddedIfLost(
    server.post(uri`/manager/add/member?smsCode=${smsCode}`, { ids_permission: [], ...invited }),
    {
      duplicateKey: 'member', // who has an account bears a name that nobody knows here
      ask: () => extractRows(askMembers(), (data) => data?.members.map(({ uid, uname }) => ({ id: uid, uname }))),
      matches: ({ uname }) => !invited.uname || uname === invited.uname,
    },
    { changeKey: `invite ${invited.account}` },
  )

/** One of them; `null` when there is none, nothing when nobody tells. */
async function memberOf(uid: string): Promise<Member | null | undefined> {
  const response = await askMembers()
  return response?.res === 's'
    ? (response.data!.members.find((member) => String(member.uid) === String(uid)) ?? null)
    : undefined
}
