import { settings } from '../settings'
import { server } from '../shell/server'

// What the shared pieces ask by themselves. `ask…` only reads.

/** The picture that guards a search, as base64. */
export const askCaptcha = () => server.text('/get/validcode')
/** The names of packages that hold a text. */
export const askPackageNames = (pack: string) => server.list<string>('/goodsic/packages', { pack })
/** What names and texts may not hold, as it was written by hand. */
export const askForbiddenWords = () => server.text(settings.forbiddenWords)
export const askMessageCount = () => server.get('/biz/msg/count', {}, { type: 'json' })

/** To the address that a screen was given: the room behind that screen owns it. */
export const uploadTo = (address: string, name: string, file: File, fields?: Record<string, string>) =>
  server.upload(address, name, file, fields)
