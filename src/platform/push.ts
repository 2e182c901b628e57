import { isOnSandbox } from '../settings'
import { device } from './device'
import { resendPaidReports, showNotice } from './sandbox_services'
import { storage } from './storage'

export interface PushMessage {
  title: string
  content: string
  payload?: { type?: string }
  /** Only iOS: the system has shown this message by itself. */
  shown?: boolean
}

type Tapped = (payload: { type?: string }) => void
let tapped: Tapped = () => {}

/** Messages of the push service, and the notifications that the app makes of them. */
export const push = {
  async listen(received: (message: PushMessage) => void, onTap: Tapped): Promise<void> {
    tapped = onTap
    if (!device.native) return isOnSandbox ? fromSandbox(received) : undefined

    const { PushNotifications } = await import('@capacitor/push-notifications')
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await PushNotifications.addListener('pushNotificationReceived', ({ title, body, data }) =>
      received({ title: title ?? '', content: body ?? '', payload: payloadOf(data), shown: !!(title || body) }),
    )
    await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
      tapped(payloadOf(notification.data)),
    )
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
      tapped(payloadOf(notification.extra)),
    )
  },

  async notify({ title, content, payload }: PushMessage): Promise<void> {
    if (!device.native) return showNotice(title, content, () => tapped(payload ?? {}))
    if (!(await push.allowed())) return // Android would ask, whatever the user has answered before
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    const id = Date.now() % 2 ** 31
    const extra = JSON.stringify(payload ?? {})
    // An exact one would open the system's page about alarms, over whatever the user is doing.
    const notification = { id, title, body: content, extra, isExactNotification: false }
    await LocalNotifications.schedule({ notifications: [notification] }).catch(() => {})
  },

  /** The name under which the push service knows this installation; empty when it gives none. */
  async clientId(): Promise<string> {
    if (!device.native) return isOnSandbox ? 'sandbox-browser' : ''
    const { PushNotifications } = await import('@capacitor/push-notifications')
    // iOS shows no message before the user has been asked, and asks him by itself, once.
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

  /** The system's own page with the notification settings of this app. */
  async openSettings(): Promise<void> {
    if (!device.native) return void (await globalThis.Notification?.requestPermission().catch(() => {}))
    const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
    await NativeSettings.open({
      optionAndroid: AndroidSettings.AppNotification,
      optionIOS: IOSSettings.AppNotification,
    })
  },
}

/** A payload arrives as a record or as its JSON text, at times inside another record. */
function payloadOf(data: unknown): { type?: string } {
  try {
    const record = typeof data === 'string' ? JSON.parse(data) : (data ?? {})
    return record.payload ? payloadOf(record.payload) : record
  } catch {
    return {}
  }
}

function fromSandbox(received: (message: PushMessage) => void): void {
  resendPaidReports()
  const line = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/sandbox/events`)
  line.onmessage = ({ data }) => {
    const { to, ...message } = JSON.parse(data)
    if (!to || String(to) === storage.get('userId')) received(message)
  }
}
