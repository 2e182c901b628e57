import { fileHost } from '../../shell/server'
import names from './banks.json' with { type: 'json' }
import bank_logo_data from './logos.json' with { type: 'json' }

/** A bank under the code that the partner bank's card records carry. */
export interface Bank {
  bankID: string
  bank_name: string
}

/** A branch, with the codes under which cards are bound to it. */
export interface Branch {
  name: string
  bank_code: string
  bank_branch_code: string
}

export const banks: Bank[] = Object.entries(names).map(([bankID, bank_name]) => ({ bankID, bank_name }))

/** The empty text for a code that no bank has. */
export const get_bank_name = (code: string | number): string =>
  banks.find(({ bankID }) => bankID === String(code))?.bank_name ?? ''

/** What is offered before anything has been typed. */
const nostrlist = ['100', '105', '103', '308', '102']

export const findBanks = (text: string): Bank[] =>
  text
    ? banks.filter(({ bank_name }) => bank_name.includes(text))
    : nostrlist.map((bankID) => ({ bankID, bank_name: get_bank_name(bankID) }))

/**
 * Branches stand in the register under the full name of their company: 招商银行深圳分行 is found as
 * 招商银行股份有限公司深圳分行. Nothing for a text without a bank, or with the full name in it.
 */
export function registeredBranchName(text: string): string | undefined {
  const [before, behind] = text.split('银行')
  return behind === undefined || text.includes('银行股') ? undefined : `${before}银行股份有限公司${behind}`
}

/** The picture beside a bank's name. Names are known by a part of them; of several that fit, the last one counts. */
export function bank_logo(bank_name = ''): string {
  const [, logo] = Object.entries(bank_logo_data).findLast(([part]) => bank_name.includes(part)) ?? []
  return `${fileHost}/app/static/bank_logo/${logo ?? 'weizhi'}.png`
}
