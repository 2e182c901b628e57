import { beforeEach, expect, test } from 'vitest'
import { http } from '../../platform/http'
import { storage } from '../../platform/storage'
import { answerDialog, dialogs } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { enquiryDraft, openEnquiryForm, useEnquiryButtons } from './enquiry_buttons'

const stored = new Map<string, string>()
const opened: [string, object?][] = []
const banners: string[] = []
const screen = {
  open: (...to: [string, object?]) => opened.push(to),
  showBanner: (text: string) => banners.push(text),
  ifStillHere: (work: Promise<unknown>) => work,
} as unknown as Screen

beforeEach(() => {
  stored.clear()
  opened.length = 0
  dialogs.questions.length = 0
  Object.assign(storage, {
    get: (key: string) => stored.get(key) ?? '',
    set: (key: string, value: string) => stored.set(key, value),
  })
})

const respondWith = (user: object | undefined) => {
  http.send = async () => user && { status: 200, text: JSON.stringify(user) }
}
const seller = (id_company: number) => ({ id_company, code_goods: 'LM358DR' })

test("the enquiry form gets all chosen sellers except the user's own store", async () => {
  respondWith({ user: { id: 1 }, id_company: '2102' })
  await openEnquiryForm(screen, { chosen: [seller(2111), seller(2102), seller(2113)], code: 'LM358' })
  expect(opened).toEqual([['/moduleIC/pages/goods/q_price', { id: expect.any(String) }]])
  const { id } = opened[0]![1] as { id: string }
  expect(enquiryDraft.read(id)).toMatchObject({
    code: 'LM358',
    store_list: [{ id_company: 2111 }, { id_company: 2113 }],
  })
})

test('a user without a company can send an enquiry to company 1, although his user id is 1 too', async () => {
  respondWith({ user: { id: 1 }, id_company: 0 })
  await openEnquiryForm(screen, { chosen: [seller(1)], code: 'LM358' })
  expect(opened).toHaveLength(1)
})

test.each([
  ['choosing only the own store', { user: { id: 1 }, id_company: 2102 }, [seller(2102)], '不可以对自己进行询价'],
  ['choosing nothing', { user: { id: 1 }, id_company: 2102 }, [], '请勾选型号'],
  ['being signed out', { res: 's' }, [seller(2102)], '询价前请先登录'],
])("%s doesn't open the enquiry form", async (_, user, chosen, text) => {
  respondWith(user)
  const opening = openEnquiryForm(screen, { chosen, code: 'LM358' })
  await expect.poll(() => dialogs.questions[0]?.text).toBe(text)
  answerDialog(true)
  await opening
  expect(stored.has('qp_linshi_data')).toBe(false)
  expect(opened.map(([path]) => path)).toEqual(text === '询价前请先登录' ? ['/pages/personal/login'] : [])
})

test('tapping a second enquiry button before the form opens replaces the first choice', async () => {
  respondWith({ user: { id: 1 } })
  const { asking, start } = useEnquiryButtons(screen)
  start([seller(2111)], 'LM358DR')
  start([seller(2113)], 'NE555DR')
  expect(asking.value).toEqual([seller(2113)])
  await expect.poll(() => asking.value).toEqual([])
  expect(opened).toHaveLength(1)
  const { id } = opened[0]![1] as { id: string }
  expect(enquiryDraft.read(id)).toMatchObject({ code: 'NE555DR', store_list: [{ id_company: 2113 }] })
})

test('a lost response shows a network error and opens nothing', async () => {
  respondWith(undefined)
  await openEnquiryForm(screen, { chosen: [seller(2111)], code: 'LM358' })
  expect([banners, opened]).toEqual([['网络出错，请重试'], []])
})
