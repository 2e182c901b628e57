import { reactive, ref } from 'vue'
import { collie_compress } from '../../common/collie'
import { useForm } from '../../common/form'
import { base64 } from '../../platform/http'
import { useOnce } from '../../shell/guards'
import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { server } from '../../shell/server'
import { unknown } from '../../shell/who'
import { useUnsaved } from '../run/unsaved'
import { askFile } from '../api'
import { bodyOf, type CertFile, newMaterials, read, type Slot, tidy } from './fields'
import { batchOf, hasNew, put, readBack, settle } from './photos'
import { rulesOf } from './rules'

const NEW_SET = '更换照片后，其他已上传的照片需要重新上传，是否继续？'

interface Saved {
  txSN?: string
  idcard_valid?: string
  cert_valid?: string
  imageCollectionTxSN?: string
}

/** What a company hands in, how it is checked, and how it gets to the server. */
export function useMaterials() {
  const screen = useScreen()
  const materials = reactive(newMaterials())
  const draft = ref(false)
  const form = useForm(materials, () => rulesOf(materials, draft.value), {
    firstOnly: true,
    tell: (words) => screen.banner(words),
  })
  const unsaved = useUnsaved('materials', materials)
  /** The file's number at the bank. */
  let txSN = ''

  function take(file: CertFile): void {
    txSN = file.txSN ?? ''
    read(materials, file)
    unsaved.settle()
  }

  /** Shows the form as it was left: with its pictures, and with what has not been saved. False: they can't be had now. */
  async function resume(): Promise<boolean> {
    if (!(await readBack(materials))) return false
    unsaved.resume()
    return true
  }

  async function choose(slot: Slot): Promise<void> {
    if (materials.imageCollectionTxSN && !(await ask(NEW_SET))) return
    const chosen = await collie_compress(2)
    if (chosen?.res === 'f') return screen.banner(chosen.msg)
    const content = chosen && (await base64(chosen.data).catch(() => undefined))
    if (content) put(materials, slot, { src: `data:${chosen!.data.type};base64,${content}`, content })
  }

  async function upload(batch: object): Promise<boolean> {
    const answer = await during(
      '正在上传图片',
      server.post<{ code?: string; txSN?: string; message?: string } | null>('/zj/files', { ...batch }),
    )
    if (!screen.took(answer)) return false
    const { code, txSN: serial, message } = answer.data ?? {}
    if (String(code) !== '2000' || !serial) {
      screen.banner(message)
      return false
    }
    settle(materials, serial)
    return true
  }

  /** Saves what is there, with the pictures once they are a whole set. Tells whether it is saved. */
  async function store(asDraft: boolean): Promise<boolean> {
    tidy(materials)
    draft.value = asDraft
    if (!form.check()) return false
    screen.frame?.cmfToastHide() // what was wrong before is no longer
    const batch = batchOf(materials)
    if (batch && !(await upload(batch))) return false
    const answer = await during('正在上传资料', server.post<Saved | null>('/zj/add/update/cert', bodyOf(materials)))
    if (!screen.took(answer)) return false
    const { idcard_valid = '', cert_valid = '', imageCollectionTxSN, ...saved } = answer.data ?? {}
    txSN = saved.txSN ?? txSN
    Object.assign(materials, { idcard_valid, cert_valid })
    if (imageCollectionTxSN) materials.imageCollectionTxSN = imageCollectionTxSN
    await readBack(materials)
    if (!hasNew(materials)) unsaved.settle()
    return true
  }

  /** Either button: one save at a time, and the form rests meanwhile. */
  const save = useOnce(async (next?: () => void) => {
    if (!(await store(!next))) return
    if (next) next()
    else screen.banner(hasNew(materials) ? '保存草稿成功，照片未保存：请选齐全部照片后再保存' : '保存草稿成功', 1)
  })

  /** Hands in what has been saved. Tells whether it is in review from now on. */
  async function submit(): Promise<boolean> {
    const answer = await server.post<{ code?: string; message?: string } | string | null>('/zj/submit/cert', { txSN })
    // Without an answer the file may have arrived all the same: it says so itself.
    const file = answer ? unknown : await askFile()
    if (file !== unknown && String(file?.status) === '20') return true
    const { data } = answer ?? {}
    const why = typeof data === 'string' ? data : data?.message
    if (!screen.took(answer && { ...answer, msg: answer.msg || why })) return false
    const accepted = data === 'ok' || (typeof data === 'object' && String(data?.code) === '2000')
    if (accepted) screen.frame?.cmfToastHide()
    else screen.banner(why)
    return accepted
  }

  return { materials, form, take, choose, save, submit, resume }
}

export type MaterialsForm = ReturnType<typeof useMaterials>
