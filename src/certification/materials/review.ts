import { type FieldName, FIELDS, isIndividual, type Materials, type PhotoSlot } from './fields'
import { PHOTOS } from './photos'

/**
 * Row of the summary that the user checks before submitting: a form field, or the number of a photo slot. The row of a
 * validity period has the name of the field with the start date, but shows both dates.
 */
type Row = FieldName | PhotoSlot

const INDIVIDUAL: Row[] = [
  'retailerName',
  'retailerRegNumber',
  'retailerAddress',
  'retailerLicenseIssDate',
  3,
  'managerName',
  'managerCredentialNumber',
  'managerIssDate',
  1,
  2,
  'managerEmail',
  'managerContactNumber',
  'basicAcctNo',
]
const ENTERPRISE: Row[] = [
  'corporationName',
  'corporationShort',
  'corEmail',
  'authCapital',
  'unifiedSocialCreditCode',
  'corAddress',
  'allLicenceIssDate',
  3,
  4,
  'legalPersonName',
  'legalPersonContactNumber',
  'legalCredentialNumber',
  'legalPersonIssDate',
  'legalPersonEmail',
]
const CONSIGNEE: Row[] = [
  'consigneeName',
  'consigneeContactNumber',
  'consigneeCredentialNumber',
  'consigneeIssDate',
  5,
  6,
]
/** Rows that depend on where the legal representative lives. 1: mainland, 2: Hong Kong or Macau, 3: Taiwan. */
const PAPERS: Record<number, Row[]> = { 1: [1, 2], 2: [...CONSIGNEE, 7, 8], 3: [...CONSIGNEE, 9, 10] }

const rowsOf = (materials: Materials): Row[] =>
  isIndividual(materials)
    ? INDIVIDUAL
    : [...ENTERPRISE, ...(PAPERS[materials.my_type] ?? []), 'basicAcctNo', 'approvalNo']

/** Returns the rows of the summary: labels with a text or a photo. */
export function reviewRows(materials: Materials): { name: string; value?: string; photo?: string }[] {
  return rowsOf(materials).map((row) => {
    if (typeof row === 'number') return { name: PHOTOS[row].name, photo: materials[`img${row}`]?.src ?? '' }
    const value = String(materials[row])
    const end = materials[row.replace('Iss', 'Expiry') as FieldName]
    return { name: nameOf(row, materials), value: row.endsWith('IssDate') ? `${value} 至 ${end}` : value }
  })
}

function nameOf(row: FieldName, materials: Materials): string {
  const column = FIELDS[row]
  const name = 'name' in column ? column.name : ''
  if (row === 'basicAcctNo') return (isIndividual(materials) ? '个人' : '企业') + name
  // A legal representative from outside the mainland has a permit instead of an identity card.
  const permit = row.startsWith('legal') && materials.my_type !== 1
  return permit ? name.replace('身份证号', '通行证件号').replace('身份证', '通行证') : name
}
