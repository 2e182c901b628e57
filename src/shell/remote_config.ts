import { device } from '../platform/device'
import { settings } from '../settings'
import { showAlert } from './dialogs'
import { NETWORK_ERROR } from './screen_messages'
import { server } from './server'

/**
 * Configuration that the app loads from the web host: feature switches (`app_btn_data`), the regular and the current
 * price of a mail (`tk_email_yj`, `tk_email_xj`) and more. Wait for `ensureConfigLoaded()` before you read a value.
 */
export const globalData = {
  app_btn_data: {} as Record<string, unknown>,
  tk_email_yj: undefined as string | number | undefined,
  tk_email_xj: undefined as string | number | undefined,
  hideSearchChart: undefined as string | undefined,
}

/**
 * Returns whether the remote configuration has switched a feature on. `key`: the feature's name in the configuration.
 */
export function check_btn_can(key: string): boolean {
  const value = globalData.app_btn_data[key]
  return value === '1' || value === 1 || value === true
}

/** Returns whether a feature is on. If it is off or the configuration can't be loaded, a dialog shows the reason. */
export async function checkFeatureOpen(key: string): Promise<boolean> {
  if (!(await ensureConfigLoaded())) {
    void showAlert(NETWORK_ERROR)
    return false
  }
  if (check_btn_can(key)) return true
  void showAlert(String(globalData.app_btn_data.str || '功能暂未开放，请稍后再试'))
  return false
}

/**
 * Parses a configuration file, which looks like a script: `var app_config = {"app_wh":"aa"}`. The JSON after the "="
 * must not contain another "=".
 */
export function parseConfig<T = Partial<typeof globalData> & { app_wh?: string }>(text: string): T | undefined {
  try {
    const record = JSON.parse(text.split('=')[1] ?? '')
    return record && typeof record === 'object' ? record : undefined
  } catch {
    return undefined
  }
}

async function check_ver(): Promise<boolean> {
  const config = parseConfig((await server.text(settings.remoteConfig)) ?? '')
  if (!config) return false
  const { app_btn_data, tk_email_yj, tk_email_xj, hideSearchChart, app_wh } = config
  Object.assign(globalData, { app_btn_data: app_btn_data ?? {}, tk_email_yj, tk_email_xj, hideSearchChart })
  if (app_wh && app_wh !== 'aa') void showAlert(app_wh).then(device.quit)
  return true
}

let loading: Promise<boolean> | undefined

/** Loads the remote configuration once. Returns whether that worked; after a failure, the next call tries again. */
export const ensureConfigLoaded = (): Promise<boolean> =>
  (loading ??= check_ver().then((isLoaded) => {
    if (!isLoaded) loading = undefined
    return isLoaded
  }))
