import { expect, test } from 'vitest'
import { EMAIL_PATTERN } from './api'

test('the domain of an e-mail address ends in two to six characters', () => {
  const good = ['a@b.cn', 'sales.team_1-x@mail.liya-ic.com.cn', 'a@b.museum']
  const bad = ['a@b', 'a@b.c', 'a@b.company', 'a b@c.cn', 'a+b@c.cn', '@c.cn', 'a@b..cn', 'a@b.cn ']
  expect(good.filter((mail) => !EMAIL_PATTERN.test(mail))).toEqual([])
  expect(bad.filter((mail) => EMAIL_PATTERN.test(mail))).toEqual([])
})
