import { expect, test } from 'vitest'
import { nextTick, reactive } from 'vue'
import { useForm } from './form'

const COUNT = { hint: '数量？', fits: /^[1-9]\d*$/, wrong: '正整数' }

test('with `clearWrongText`, a cleared field blocks the form until the user could read its error', async () => {
  const value = reactive({ code: '', count: '007', note: '' })
  const rules = { code: { hint: '型号', missing: '型号？', fits: /^.{2,40}$/ }, count: COUNT }
  const form = useForm(value, rules, { clearWrongText: true, checkOnBlur: true })
  expect(form.field('code')).toMatchObject({ placeholder: '型号', wrong: '' })

  form.field('count').onLeft()
  value.code = 'AB'
  expect(form.check()).toBe(false) // `count` was just cleared, so the user hasn't read its error yet
  expect([value.count, form.errorOf('count'), form.errorOf('code')]).toEqual(['', '正整数', ''])
  expect(form.check()).toBe(true) // `count` is optional

  value.code = ''
  expect(form.check()).toBe(false)
  expect(form.errorOf('code')).toBe('型号？')
  value.code = 'A'
  await nextTick()
  expect(form.errorOf('code')).toBe('') // any input removes the error of an empty field, even an invalid value
})

test('an error stays until the value is valid, even if another field has to change for that', async () => {
  const shownErrors: string[] = []
  const value = reactive({ phone: '1', pwd: 'abc', again: 'abd' })
  const rules = () => ({
    phone: { missing: '手机？', fits: /^\d+$/, wrong: '数字' },
    again: { missing: '确认？', also: (again: string) => again !== value.pwd && '不一致' },
  })
  const form = useForm(value, rules, { showError: (words) => shownErrors.push(words) })
  expect(form.check('phone')).toBe(true)
  form.setError('phone', '已注册')
  expect(shownErrors.splice(0)).toEqual(['已注册'])
  expect(form.check()).toBe(false)
  expect([shownErrors, form.errorOf('again')]).toEqual([['已注册'], '不一致'])

  value.pwd = 'abd'
  await nextTick()
  expect([form.errorOf('phone'), form.errorOf('again')]).toEqual(['已注册', ''])
  value.phone = '2'
  await nextTick()
  expect(form.check()).toBe(true)
})

test('with `stopAtFirstError`, only the first invalid field shows an error', () => {
  const value = reactive({ a: undefined as string | undefined, b: '' })
  const form = useForm(value, { a: { missing: 'a？' }, b: { missing: 'b？' } }, { stopAtFirstError: true })
  expect([form.check(), form.errorOf('a'), form.errorOf('b')]).toEqual([false, 'a？', ''])
})
