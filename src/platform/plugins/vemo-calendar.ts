export interface SystemCalendarEvent {
  id?: string
  title: string
  description?: string
  location?: string
  /** Milliseconds since the epoch. */
  startAt: number
  endAt: number
  allDay?: boolean
  calendarName?: string
}

/** The phone's own calendar. */
export interface VemoCalendarPlugin {
  /** The event counts as written only with an id and `verified`. */
  createEvent(
    event: SystemCalendarEvent & { reminderMinutes: number },
  ): Promise<{ id?: string; verified?: boolean; calendarName?: string }>
  listEvents(window: { startAt: number; endAt: number }): Promise<{ events?: SystemCalendarEvent[] }>
}
