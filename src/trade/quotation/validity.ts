import { timeDifference } from '../../common/time_left'
import type { Quotation } from './record'

/** Returns the time left, such as "2天14时36分8秒", or "已过期" (expired). `between` is put between the units. */
export const validityText = (until: number, now: number, between = ''): string =>
  until > now
    ? timeDifference(until, now, '天 时 分 秒')
        .map(([figure, unit]) => Number(figure) + unit)
        .join(between)
    : '已过期'

/** Returns whether a quotation can still be ordered from: it has neither expired nor been withdrawn. */
export const isValid = ({ ltm_expired, flag_recall }: Quotation, now: number): boolean =>
  ltm_expired > now && !flag_recall
