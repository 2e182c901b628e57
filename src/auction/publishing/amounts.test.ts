/*
 * Runs `suggestDepositAndStep` on an otherwise new form and compares both suggestions as exact
 * text, including the rows where one or both are missing.
 */
import { expect, test } from 'vitest'
import { suggestDepositAndStep } from './amounts'
import { newLotForm } from './lot_form'

// For a price of 1.5 and a quantity of 2.25 the total is 3.375, and 10 % of it, 0.3375, rounds up
// to 1. An empty quantity counts as 1.
test.each([
  ['100', '', '1', '1.000', '10'],
  ['0.5', '1000', '2', '0.005', '346'],
  ['1000', '', '3', '10.000', '89'],
  ['1000', '', '4', '10.000', '22'],
  ['0.01', '', '1', '0.000', '1'],
  ['0.07', '10000', '1', '0.001', '70'], // floating-point numbers would give 71: 0.07 * 10000 = 700.0000000000001
  ['9999999999.999', '99999999', '1', '100000000.000', '99999998999990001'],
  ['1.5', '2.25', '1', '0.015', '1'],
  ['100', '', '', '1.000', undefined],
  ['', '5', '1', undefined, undefined],
  ['abc', '', '1', undefined, undefined],
])(
  'a price of %s, a quantity of %s and currency %s suggest an increment of %s and a deposit of %s',
  (money_start, amount_goods, money_unit, money_step, money_deposit) => {
    const { money_step: step, money_deposit: deposit } = suggestDepositAndStep({
      ...newLotForm(),
      money_start,
      amount_goods,
      money_unit,
    })
    expect([step, deposit]).toEqual([money_step, money_deposit])
  },
)
