import { saveOrUndo } from '#src/runtime/basics/save-or-undo'
import type { Runtime } from '#src/runtime/runtime'
import type { AgentDb } from '#src/runtime/types'

type Lists = Pick<AgentDb, 'anniversaries' | 'calendarEvents' | 'notes' | 'reminders'>

/** Adds what somebody has written down. When it cannot be saved it goes again, or a second try would double it. */
export const addEntry = <Name extends keyof Lists>(
  rt: Runtime,
  name: Name,
  entry: Lists[Name][number],
): Promise<void> => {
  const lists = () => rt.records.db() as Record<Name, Lists[Name][number][]>
  lists()[name].push(entry)
  return saveOrUndo(rt.records.persistDb(), () => {
    lists()[name] = lists()[name].filter((one) => one !== entry)
  })
}
