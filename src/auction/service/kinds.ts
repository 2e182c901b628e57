// Kinds of services (`id_serv`) that the platform offers to buyers of lots.

/** An employee of the platform looks at the lot together with the buyer. */
export const ACCOMPANIED_VIEWING = 2
/** An employee of the platform looks at the lot for the buyer. */
export const VIEWING = 3
/** An employee of the platform collects the lot together with the buyer. */
export const PICK_UP = 4

interface Kind {
  name: string
  /** One character for the service, shown as a badge in the list of payments. */
  badge: string
  /** Note above a service order, in two parts. The platform's telephone number is shown between them. */
  notice: [before: string, after: string]
  /** Sentence for the user about how the service is provided. */
  way: string
}

export const SERVICE_KINDS: Record<number, Kind | undefined> = {
  [ACCOMPANIED_VIEWING]: {
    name: '陪看货',
    badge: '陪',
    notice: [
      '亲爱的顾客，由于看货用户比较多，陪看货时间将由平台和卖家统一协商安排，如有疑问可联系客服：',
      '进行协商。',
    ],
    way: '服务呈现方式：陪同到卖家指定的地点看货。',
  },
  [VIEWING]: {
    name: '代看货',
    badge: '代',
    notice: [
      '亲爱的顾客，由于代看货用户比较多，平台承诺在您购买服务后两天内向您反馈代看货结果，如有疑问可联系客服：',
      '进行协商。',
    ],
    way: '服务呈现方式：照片、视频、文字描述。',
  },
  [PICK_UP]: {
    name: '陪提货',
    badge: '提',
    notice: [
      '亲爱的顾客，由于购买服务用户较多，陪提货时间将由平台和卖家统一协商安排，如有时间冲突可联系客服：',
      '进行协商。',
    ],
    way: '服务呈现方式：陪同买家到卖家指定的地点提货，并作此次交易的第三方见证人。',
  },
}
