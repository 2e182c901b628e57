import { extractRows, mapIfSuccess, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, listOf, type RequestOptions, server, uri } from '../shell/server'
import { renewSession } from '../shell/session'
import { askSignedInUser, NOT_KNOWN } from '../shell/signed_in_user'

/** A member of a company, or a person who was invited and hasn't joined yet. */
export interface Member {
  uid: string
  uname?: string | null
  /** 1: the company's administrator. 0: an ordinary member. */
  is_manager: number
  /** 0: invited, but not joined yet. 1: joined. */
  user_status: number
  ids_permission?: (number | string)[]
}

/** The members of the user's company. `uid` is the user's own id. */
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

/** Returns a member's name, or his user id if he has none: registration doesn't ask for a name. */
export const memberName = ({ uname, uid }: Member): string => String(uname ?? '').trim() || String(uid)

/** A permission that the company's administrator can give to members. */
export interface Permission {
  role_id: number | string
  role_name_zh: string
}

const FORM = { type: 'form' } as const
const AJAX = { header: 'ajax' } as const
/** Option for requests that need no session: they are sent without session headers. */
const NO_SESSION = { header: 'none' } as const

// ---- Signing in ----

/** Loads the number of failed sign-ins on this device. After the first one, signing in requires a captcha. */
export const askFailedSignIns = () =>
  server.get<number>('/user/get/error/times', {}, { header: 'cookie', type: 'json', sessionIndependent: true })
/** Signs in with a password. `valid_code` is the text of the captcha, if one is required. */
export const signIn = (account: string, password: string, valid_code?: string) =>
  server.post<string>('/user/login', { account, password, valid_code }, NO_SESSION)
export const signInByCode = (account: string, valid_code: string) =>
  server.post<string>('/user/login/smscode', { account, valid_code }, { header: 'cookie' })
/**
 * Loads the server's time in ms. The WeChat sign-in sends this time minus `settings.wechatProof`, to prove that the
 * request comes from this app.
 */
export const askServerTime = async () => (await server.get('/get/biztime', {}, NO_SESSION)) as number | undefined
export const signInByWechat = (person: { unionid: string; openid: string; nickname: string; appid: number }) =>
  server.post<string>('/user/wechat/app/login', person, NO_SESSION)
type NewPassword = {
  mobile: string
  sms_code: string
  password: string
  /** The password, typed a second time. */
  password1: string
}
/** Creates an account. If the response is lost, this counts as successful if the phone number now has an account. */
export const register = (account: NewPassword) =>
  verifyIfLost(
    server.post('/user/register', account),
    async () => mapIfSuccess(await askRegistered(account.mobile), (registered) => registered === '1'),
    undefined,
    { changeKey: `register ${account.mobile}` },
  )

/**
 * Ends the session on the server with a POST request. Only the screen `setting` sends a GET request instead, with
 * `logoutFromSettings`.
 */
export const logout = (body?: object) => server.post('/user/logout', body && { ...body })
export const logoutFromSettings = () => server.get('/user/logout')

/** Loads the id of the device to which the server sends the user's push messages. */
export const askPushClientId = () => server.get<{ cid?: string }>('/getui/get')
export const savePushClientId = (cid: string) => server.post('/getui/add/update', { cid })

// ---- Verification codes ----

/** Loads whether a phone number has an account: "1" yes, "0" no. With "2", the app also lets the user register. */
export const askRegistered = (phone: string, options: RequestOptions = NO_SESSION) =>
  server.get<string>(uri`/user/mobile/exist/${phone}`, {}, options)

type Sent = { time?: number }
/** Sends a verification code by SMS to a typed phone number. The code is valid only for the purpose `type`. */
export const sendSms = (
  phone: string,
  type: 'login' | 'reg' | 'psw' | 'phone' | 'invite',
  header: 'cookie' | 'ajax' = 'cookie',
) => server.post<never, Sent>('/user/send/sms/codes', { phone, type }, { header, ...FORM })
/** Sends a verification code by SMS to the phone number that is bound to the user's account. */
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
/**
 * Checks the verification code that a user who forgot his password got by e-mail. The response contains the `uid` that
 * `resetPassword` needs as `uid_str`.
 */
export const checkResetMail = (email: string, validCode: string) =>
  server.post<never, { uid?: string }>('/user/reset/psw/email/valid', { email, validCode })
export const askSecurityQuestion = (account: string) =>
  server.get(uri`/user/reset/psw/security/get/question?account=${account}`, {}, NO_SESSION)
export const setPayPassword = (sms_code: string, pay_password: string) =>
  server.post('/member/paysetup', { sms_code, pay_password })

// ---- The user's own account ----

export const changeUserName = (uname: string) =>
  verifyIfLost(server.post<string>('/member/update/name', { uname }), async () => {
    const user = await askSignedInUser()
    return user !== NOT_KNOWN && user?.uname === uname && uname
  })
/** Returns whether the phone number (`uphone`) or e-mail address (`uemail`) of the user's account is now `value`. */
async function isBound(kind: 'uphone' | 'uemail', value: string): Promise<boolean> {
  const user = await askSignedInUser()
  return user !== NOT_KNOWN && !!value && user?.[kind] === value
}
/**
 * Binds a phone number to the user's account. `first`: true if the account has no phone number yet, false if the new
 * number replaces an old one.
 */
export const bindPhone = (mobile: string, sms_code: string, first: boolean) =>
  verifyIfLost(server.post(first ? '/member/bind/phone' : '/member/bindedit/phone', { mobile, sms_code }, AJAX), () =>
    isBound('uphone', mobile),
  )
export const bindEmail = (email: string, validCode: string, first: boolean) =>
  verifyIfLost(server.post(first ? '/member/bindedit/email' : '/member/reset/email', { email, validCode }), () =>
    isBound('uemail', email),
  )
/**
 * Merges the user's account into the account with the phone number `mobile`. If the accounts can't be merged, the
 * server still reports a success, but the `uphone` in its response isn't `mobile`.
 */
export const mergeAccount = (mobile: string, sms_code: string) =>
  verifyIfLost(
    server.post<{ uphone?: string }>('/member/combine/user', { mobile, sms_code }, AJAX),
    async () => (await isBound('uphone', mobile)) && { uphone: mobile },
  )
export const sendRemovalMail = () =>
  server.get<never, Sent>('/user/remove/user/send/email', {}, { header: 'ajax', ...FORM })
/** Deletes the user's account. If the response is lost, this counts as successful if the session can't be renewed. */
export const removeAccount = (smsCode: string, feedBack: string) =>
  verifyIfLost(
    server.post('/user/remove', { smsCode, feedBack }),
    async () => (await askSignedInUser()) === null && !(await renewSession()),
  )

// ---- Members of the company ----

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
/**
 * Invites a person to the company. The member list contains him at once, before he has joined. If he has no account,
 * the server creates one with the name `uname` and the password `init_psw`.
 */
export const inviteMember = (smsCode: string, invited: { account: string; init_psw?: string; uname?: string }) =>
  verifyAddedIfLost(
    server.post(uri`/manager/add/member?smsCode=${smsCode}`, { ids_permission: [], ...invited }),
    {
      // If the response is lost, the app looks for a new member in the list. All invitations share one key, because the
      // app can't tell which of them added that member: it doesn't know the names of people who already have an
      // account.
      duplicateKey: 'member',
      ask: () => extractRows(askMembers(), (data) => data?.members.map(({ uid, uname }) => ({ id: uid, uname }))),
      matches: ({ uname }) => !invited.uname || uname === invited.uname,
    },
    { changeKey: `invite ${invited.account}` },
  )

/** Returns a member of the company, null if there is none with this id, or undefined if the members can't be loaded. */
async function memberOf(uid: string): Promise<Member | null | undefined> {
  const response = await askMembers()
  return response?.res === 's'
    ? (response.data!.members.find((member) => String(member.uid) === String(uid)) ?? null)
    : undefined
}
