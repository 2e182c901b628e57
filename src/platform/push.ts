import { isOnSandbox } from '../settings'
import { device } from './device'
import { resendPaidReports, showNotice } from './sandbox_services'
import { storage } from './storage'

export interface PushMessage {
  title: string
  content: string
  payload?: { type?: string }
  /** True if the message has a title or text. iOS has then already shown it as a notification; Android never does. */
  shown?: boolean
}

type TapHandler = (payload: { type?: string }) => void
let handleTap: TapHandler = () => {}

/** Receives push messages and shows notifications for them. */
export const push = {
  async listen(received: (message: PushMessage) => void, onTap: TapHandler): Promise<void> {
    handleTap = onTap
    if (!device.native) return isOnSandbox ? listenToSandbox(received) : undefined

    const { PushNotifications } = await import('@capacitor/push-notifications')
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await PushNotifications.addListener('pushNotificationReceived', ({ title, body, data }) =>
      received({ title: title ?? '', content: body ?? '', payload: payloadOf(data), shown: !!(title || body) }),
    )
    await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
      handleTap(payloadOf(notification.data)),
    )
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
      handleTap(payloadOf(notification.extra)),
    )
  },

  async notify({ title, content, payload }: PushMessage): Promise<void> {
    if (!device.native) return showNotice(title, content, () => handleTap(payload ?? {}))
    if (!(await push.allowed())) return // otherwise Android asks for the permission again, even after a refusal
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    const id = Date.now() % 2 ** 31
    const extra = JSON.stringify(payload ?? {})
    // With `isExactNotification: true`, Android would open its alarm settings on top of the app.
    const notification = { id, title, body: content, extra, isExactNotification: false }
    await LocalNotifications.schedule({ notifications: [notification] }).catch(() => {})
  },

  /** Returns the id that the push service has given to this installation, or an empty text if there is none. */
  async clientId(): Promise<string> {
    if (!device.native) return isOnSandbox ? 'sandbox-browser' : ''
    const { PushNotifications } = await import('@capacitor/push-notifications')
    // iOS shows no notifications without this permission. Its dialog appears only the first time.
    if (device.kind === 'ios') await PushNotifications.requestPermissions().catch(() => {})
    return new Promise((done) => {
      void PushNotifications.addListener('registration', ({ value }) => done(value))
      void PushNotifications.addListener('registrationError', () => done(''))
      PushNotifications.register().catch(() => done(''))
    })
  },

  async allowed(): Promise<boolean> {
    if (!device.native) return globalThis.Notification?.permission === 'granted'
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return (await LocalNotifications.checkPermissions()).display === 'granted'
  },

  /** Opens the system's notification settings for this app. A browser asks for the permission instead. */
  async openSettings(): Promise<void> {
    if (!device.native) return void (await globalThis.Notification?.requestPermission().catch(() => {}))
    const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
    await NativeSettings.open({
      optionAndroid: AndroidSettings.AppNotification,
      optionIOS: IOSSettings.AppNotification,
    })
  },
}

/**
 * Returns the payload of a push message as an object. The payload arrives as an object or as JSON text, sometimes
 * nested in another `payload`.
 */
function payloadOf(data: unknown): { type?: string } {
  try {
    const record = typeof data === 'string' ? JSON.parse(data) : (data ?? {})
    return record.payload ? payloadOf(record.payload) : record
  } catch {
    return {}
  }
}

function listenToSandbox(received: (message: PushMessage) => void): void {
  resendPaidReports()
  const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/sandbox/events`)
  socket.onmessage = ({ data }) => {
    const { to, ...message } = JSON.parse(data)
    if (!to || String(to) === storage.get('userId')) received(message)
  }
}
