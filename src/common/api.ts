import { settings } from '../settings'
import { server } from '../shell/server'

// Requests of the shared components. Functions named `ask…` only read and change nothing.

/** Loads the captcha picture that a search may require, as base64. */
export const askCaptcha = () => server.text('/get/validcode')
/** Searches component packages (housings such as SOT-23) by a part of their name. */
export const askPackageNames = (pack: string) => server.list<string>('/goodsic/packages', { pack })
/** Loads the list of words that are forbidden in user names, as plain text. `loadForbiddenWords` parses this text. */
export const askForbiddenWords = () => server.text(settings.forbiddenWords)
export const askMessageCount = () => server.get('/biz/msg/count', {}, { type: 'json' })

/** Uploads a file. Each feature has an upload address of its own, so the caller passes it. */
export const uploadTo = (address: string, name: string, file: File, fields?: Record<string, string>) =>
  server.upload(address, name, file, fields)
