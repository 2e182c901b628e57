import { fileHost } from '../../shell/server'
import names from './banks.json' with { type: 'json' }
import bank_logo_data from './logos.json' with { type: 'json' }

/** A bank. `bankID` is the partner bank's code for it. The records of bank cards contain this code, but no bank name. */
export interface Bank {
  bankID: string
  bank_name: string
}

/** A branch of a bank, with the two codes needed to bind a card issued there. */
export interface Branch {
  name: string
  bank_code: string
  bank_branch_code: string
}

export const banks: Bank[] = Object.entries(names).map(([bankID, bank_name]) => ({ bankID, bank_name }))

export const get_bank_name = (code: string | number): string =>
  banks.find(({ bankID }) => bankID === String(code))?.bank_name ?? ''

/** Codes of the banks that are listed while the search text is empty. */
const nostrlist = ['100', '105', '103', '308', '102']

export const findBanks = (text: string): Bank[] =>
  text
    ? banks.filter(({ bank_name }) => bank_name.includes(text))
    : nostrlist.map((bankID) => ({ bankID, bank_name: get_bank_name(bankID) }))

/**
 * Returns the name under which a branch is registered, with the full name of its company: 招商银行深圳分行 becomes
 * 招商银行股份有限公司深圳分行. Returns undefined if the text contains no 银行 (bank), or already the full name.
 */
export function registeredBranchName(text: string): string | undefined {
  const [before, behind] = text.split('银行')
  return behind === undefined || text.includes('银行股') ? undefined : `${before}银行股份有限公司${behind}`
}

/**
 * Returns the URL of a bank's logo. The keys of `logos.json` are parts of bank names. If the name contains several of them,
 * the last key in the file counts.
 */
export function bank_logo(bank_name = ''): string {
  const [, logo] = Object.entries(bank_logo_data).findLast(([part]) => bank_name.includes(part)) ?? []
  return `${fileHost}/app/static/bank_logo/${logo ?? 'weizhi'}.png`
}
