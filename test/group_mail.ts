import type { Page } from 'playwright-core'

/**
 * Returns a function that returns the recipients last passed to the screen for group mails. They are recorded when the
 * app stores them, because that screen deletes them from the storage at once.
 */
export async function captureGroupMail(
  page: Page,
): Promise<() => Promise<Record<string, unknown> & { list: { id: number }[] }>> {
  await page.evaluate(() => {
    const set = Storage.prototype.setItem
    Storage.prototype.setItem = function (key, value) {
      if (key.endsWith('expand_group_email_linshi_data')) Object.assign(window, { groupMail: value })
      set.call(this, key, value)
    }
  })
  return async () => JSON.parse(await page.evaluate(() => (window as unknown as { groupMail: string }).groupMail))
}
