/** Talk of appointments and of the time of day brings reminders and the calendar into a turn. */
export const TIME_WORDS =
  /提醒|闹钟|到点|别忘|日程|行程|约会|会议|预约|日历|calendar|remind|几点|几号|星期几|周几|今天.{0,2}日期|现在.{0,2}时间|多久|早上|晚上|凌晨|中午|下午|半夜/i
