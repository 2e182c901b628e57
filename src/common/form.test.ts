import { reactive } from 'vue'
import { expect, test } from 'vitest'
import { useForm } from './form'

test('a wrong text gives way to what is wrong with it, a missing one to its question', () => {
  const value = reactive({ code: '', count: '007', note: '' })
  const form = useForm(
    {
      code: { reg: /^.{2,40}$/s, must: true, t0: '型号？', t2: '2-40位' },
      count: { reg: /^[1-9]\d*$/, t0: '数量？', t2: '正整数' },
      note: { reg: /^.{1,5}$/s, t0: '备注？', t2: '太长' },
    },
    value,
  )
  const seen = () => (['code', 'count', 'note'] as const).map((name) => [form.bad(name), form.hint(name)])
  expect(form.checkAll()).toBe(false)
  expect(value.count).toBe('')
  expect(seen()).toEqual([
    [true, '型号？'],
    [true, '正整数'],
    [false, '备注？'],
  ])
  value.code = 'A\n'
  expect(form.checkAll()).toBe(false) // nobody has read yet that the count has gone
  expect(form.hint('count')).toBe('正整数')
  expect(form.checkAll()).toBe(true)
})
