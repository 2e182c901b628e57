import { askUser, unknown } from '../../shell/who'

/** Whether the user has this number or address by now. */
export async function isBound(kind: 'uphone' | 'uemail', value: string): Promise<boolean> {
  const user = await askUser()
  return user !== unknown && !!value && user?.[kind] === value
}
