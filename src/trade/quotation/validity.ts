import { timeDifference } from '../../common/time_left'
import type { Quotation } from './record'

/** 2天14时36分8秒; with something `between` the units where a screen wants it. */
export const validityText = (until: number, now: number, between = ''): string =>
  until > now
    ? timeDifference(until, now, '天 时 分 秒')
        .map(([figure, unit]) => Number(figure) + unit)
        .join(between)
    : '已过期'

/** Whether a quotation can still be ordered on. */
export const isValid = ({ ltm_expired, flag_recall }: Quotation, now: number): boolean =>
  ltm_expired > now && !flag_recall
