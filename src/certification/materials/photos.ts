import { listOf } from '../../shell/server'
import { askPhotos } from '../api'
import { isIndividual, type Materials, type Photo, type PhotoSlot } from './fields'

/**
 * The photos that the form can ask for, keyed by slot (a numbered place in the form). `type`: the bank's code for this
 * kind of photo, `caption`: text on the upload button, `name`: label in the summary before submitting.
 */
export const PHOTOS: Record<PhotoSlot, { type: number; caption: string; name: string }> = {
  1: { type: 11, caption: '身份证国徽面', name: '法人身份证国徽面' },
  2: { type: 10, caption: '身份证人像面', name: '法人身份证人像面' },
  3: { type: 20, caption: '上传营业执照', name: '上传营业执照' },
  4: { type: 21, caption: '上传基本开户证明', name: '基本开户证明' },
  5: { type: 13, caption: '身份证国徽面', name: '经办人身份证国徽面' },
  6: { type: 14, caption: '身份证人像面', name: '经办人身份证人像面' },
  7: { type: 50, caption: '正面', name: '港澳居民通行证正面' },
  8: { type: 51, caption: '反面', name: '港澳居民通行证反面' },
  9: { type: 55, caption: '正面', name: '台湾居民通行证正面' },
  10: { type: 56, caption: '反面', name: '台湾居民通行证反面' },
}
const SLOTS = Object.keys(PHOTOS).map(Number) as PhotoSlot[]
/**
 * The bank's code for a photo of an individual business's licence. The photo is in slot 3, like a company's licence,
 * for which the bank has another code.
 */
const INDIVIDUAL_LICENCE = 30

/**
 * Slots whose photos are required, keyed by the origin of the legal representative (`my_type`). 1: mainland, 2: Hong
 * Kong or Macau, 3: Taiwan.
 */
const NEEDED: Record<number, PhotoSlot[]> = { 1: [3, 2, 1], 2: [3, 5, 6, 7, 8], 3: [3, 5, 6, 9, 10] }

export const hasUnsentPhotos = (materials: Materials): boolean => SLOTS.some((slot) => materials[`img${slot}`]?.content)

/**
 * Returns the slots of the photos to upload; `undefined` unless all required photos are chosen and not uploaded yet.
 */
function setOf(materials: Materials): PhotoSlot[] | undefined {
  const individual = isIndividual(materials)
  const needed = NEEDED[individual ? 1 : materials.my_type] ?? []
  const isNew = (slot: PhotoSlot) => !!materials[`img${slot}`]?.content
  if (!needed.every(isNew)) return undefined
  return !individual && isNew(4) ? [...needed, 4] : needed
}

/**
 * Returns the request body for uploading the photos. Returns `undefined` if a required photo is missing, because the
 * bank accepts only complete sets, or if the photos were already uploaded.
 */
export function toPhotoSet(materials: Materials) {
  const individual = isIndividual(materials)
  const imageInfos = setOf(materials)?.map((slot) => ({
    imageContent: materials[`img${slot}`]?.content,
    imageType: individual && slot === 3 ? INDIVIDUAL_LICENCE : PHOTOS[slot].type,
  }))
  return imageInfos && { businessType: 10, userType: individual ? 13 : 12, imageInfos }
}

/**
 * Marks the uploaded photos as sent. Removes all others: they were chosen for a legal representative of another origin.
 */
export function markPhotosSent(materials: Materials, serial: string): void {
  const sent = setOf(materials) ?? []
  materials.imageCollectionTxSN = serial
  for (const slot of SLOTS) {
    if (sent.includes(slot)) delete materials[`img${slot}`]?.content
    else materials[`img${slot}`] = null
  }
}

/**
 * Puts a photo into its slot. If the photos were already uploaded, removes all others, because the bank accepts only a
 * complete new set.
 */
export function setPhoto(materials: Materials, slot: PhotoSlot, photo: Photo): void {
  if (materials.imageCollectionTxSN) {
    materials.imageCollectionTxSN = ''
    for (const other of SLOTS) materials[`img${other}`] = null
  }
  materials[`img${slot}`] = photo
}

/** Loads the photos that were already uploaded. Without a response, returns false and leaves the form unchanged. */
export async function loadSentPhotos(materials: Materials): Promise<boolean> {
  const serial = materials.imageCollectionTxSN
  if (!serial) return true
  const response = await askPhotos(serial)
  if (serial !== materials.imageCollectionTxSN) return !!response // the user has replaced a photo
  for (const { imageType, imageContent } of listOf(response?.data?.imageInfos)) {
    const type = Number(imageType)
    const slot = type === INDIVIDUAL_LICENCE ? 3 : SLOTS.find((one) => PHOTOS[one].type === type)
    if (slot && imageContent) materials[`img${slot}`] = { src: imageContent }
  }
  return !!response
}
