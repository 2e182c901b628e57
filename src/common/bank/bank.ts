import { fileHost } from '../../shell/server'
import names from './banks.json' with { type: 'json' }
import bank_logo_data from './logos.json' with { type: 'json' }

/** A bank. `bankID` is its code at the partner bank, which card records contain. */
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

/** Returns the name of a bank, or "" for an unknown code. */
export const get_bank_name = (code: string | number): string =>
  banks.find(({ bankID }) => bankID === String(code))?.bank_name ?? ''

/** Codes of the banks that are offered before the user has typed anything. */
const nostrlist = ['100', '105', '103', '308', '102']

export const findBanks = (text: string): Bank[] =>
  text
    ? banks.filter(({ bank_name }) => bank_name.includes(text))
    : nostrlist.map((bankID) => ({ bankID, bank_name: get_bank_name(bankID) }))

/**
 * Returns the name under which a branch is registered, with the full name of its company: 招商银行深圳分行 becomes
 * 招商银行股份有限公司深圳分行. Returns nothing if the text names no bank or already has the full name.
 */
export function registeredBranchName(text: string): string | undefined {
  const [before, behind] = text.split('银行')
  return behind === undefined || text.includes('银行股') ? undefined : `${before}银行股份有限公司${behind}`
}

/** Returns the URL of a bank's logo. `logos.json` is keyed by parts of bank names; the last key found in the name counts. */
export function bank_logo(bank_name = ''): string {
  const [, logo] = Object.entries(bank_logo_data).findLast(([part]) => bank_name.includes(part)) ?? []
  return `${fileHost}/app/static/bank_logo/${logo ?? 'weizhi'}.png`
}
