import { expect, test } from 'vitest'
import type { EnquiryLine } from '../../trade/quotation/record'
import { contactRows } from './contact'

const contact = { uname: '沈予安', uphone: '138' }
const NOVEMBER = 1_698_796_800_000

test.each([
  [
    'old enquiry, contact shared: shows name and phone',
    NOVEMBER,
    1,
    1,
    false,
    '联系人：沈予安 联系电话：138 询价地址：苏州',
  ],
  [
    'old enquiry, contact not shared: hides name and phone even after a quotation',
    NOVEMBER,
    0,
    1,
    true,
    '询价地址：苏州',
  ],
  ['new enquiry, contact shared: shows the phone', NOVEMBER + 1, 1, 1, false, '联系电话：138 询价地址：苏州'],
  [
    'new enquiry, contact not shared: hides the phone',
    NOVEMBER + 1,
    0,
    1,
    false,
    '联系电话：报价后可查看 询价地址：苏州',
  ],
  [
    'new enquiry, contact not shared: shows the phone after a quotation',
    NOVEMBER + 1,
    0,
    1,
    true,
    '联系电话：138 询价地址：苏州',
  ],
  [
    'new enquiry for two part numbers, contact not shared: always hides the phone',
    NOVEMBER + 1,
    0,
    2,
    true,
    '询价地址：苏州',
  ],
])('%s', (_, ltm_create, is_showip, lines, quoted, rows) => {
  const details = Array<EnquiryLine>(lines)
  const shown = contactRows({ details, ltm_create, is_showip, ip: '苏州' }, contact, quoted)
  expect(shown.map((row) => row.join('')).join(' ')).toBe(rows)
})
