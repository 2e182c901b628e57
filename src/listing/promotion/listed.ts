import type { useShrinking } from '../../common/shrinking'
import { useTicks } from '../../common/ticks/ticks'
import { useOnce } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { server } from '../../shell/server'
import { handOver } from './hand_over'

type Rows<Row extends { id: number }> = Pick<
  ReturnType<typeof useShrinking<Row, Row>>,
  'rows' | 'reload' | 'more' | 'take'
>

/** What a company has listed to promote it: read whenever the screen shows, ticked, taken off, or handed on to be paid. */
export function useListed<Row extends { id: number }>(
  { rows, reload, more, take }: Rows<Row>,
  removal: { question: string; path: string },
) {
  const screen = useScreen()
  const ticks = useTicks(rows)
  const ticked = () => rows.value.filter(({ id }) => ticks.ids.has(id))

  screen.on('show', () => {
    ticks.ids.clear()
    screen.scrollTo(0, false)
    void reload(true)
  })
  screen.on('bottom', more)

  return {
    ticks,
    remove: useOnce(async (chosen: Row[] = ticked()) => {
      if (!chosen.length) return screen.banner('请选择要删除的商品')
      if (!(await ask({ title: '提示', text: removal.question }))) return
      const ids = chosen.map(({ id }) => id)
      if (!screen.took(await server.post(removal.path, ids))) return
      screen.banner('已成功删除', 1)
      take(...chosen)
    }),
    /** Gives the id under which the next screen finds those that are ticked. */
    handOn(key: string, show: (row: Row) => object = (row) => row): string | undefined {
      if (ticks.ticked.length) return handOver(key, ticked().map(show))
      screen.banner('请选择型号')
      return undefined
    },
  }
}
