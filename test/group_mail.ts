import type { Page } from 'playwright-core'

/** Whom the screen is told to write to where a mail to many is written: it takes that out of the storage at once. */
export async function captureGroupMail(
  page: Page,
): Promise<() => Promise<Record<string, unknown> & { list: { id: number }[] }>> {
  await page.evaluate(() => {
    const set = Storage.prototype.setItem
    Storage.prototype.setItem = function (key, value) {
      if (key.endsWith('expand_group_email_linshi_data')) Object.assign(window, { handed: value })
      set.call(this, key, value)
    }
  })
  return async () => JSON.parse(await page.evaluate(() => (window as unknown as { handed: string }).handed))
}
