import { type Options, server } from '../../shell/server'
import { askUser, unknown } from '../../shell/who'

/** Whether somebody is registered with a number: "1" yes, "0" no. "2" is free too, but only to register with. */
export const mobileExists = (phone: string, options: Options = { header: 'none' }) =>
  server.get<string>(`/user/mobile/exist/${encodeURIComponent(phone)}`, {}, options)

/** Has a code sent to a number that the user has typed. It is good for this purpose alone. */
export const sendSms = (
  phone: string,
  type: 'login' | 'reg' | 'psw' | 'phone' | 'invite',
  header: 'cookie' | 'ajax' = 'cookie',
) => server.post<never, { time?: number }>('/user/send/sms/codes', { phone, type }, { header, type: 'form' })

/** Whether the user has this number or address by now. */
export async function isBound(kind: 'uphone' | 'uemail', value: string): Promise<boolean> {
  const user = await askUser()
  return user !== unknown && !!value && user?.[kind] === value
}
