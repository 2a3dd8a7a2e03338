/** Talk of appointments and of the time of day brings reminders and the calendar into a turn. */
export const TIME_WORDS =
  /[叫喊催]我|监督我|[叫喊弄]醒|起床|睡过头|我忘|记着|帮我记|记得[叫喊问]|明早|[\d一二两三四五六七八九十半]个?(?:点|小时|钟头|分钟)(?:[后半叫喊]|$)|提醒|闹钟|到点|别忘|日程|行程|约会|会议|预约|日历|calendar|remind|几点|几号|星期几|周几|今天.{0,2}日期|现在.{0,2}时间|多久|早上|晚上|凌晨|中午|下午|半夜/i
