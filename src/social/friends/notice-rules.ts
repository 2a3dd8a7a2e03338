export const SOCIAL_OFFLINE_NOTICE = '服务器暂未连接'

const NOTICES: Record<number, string> = {
  403: '暂时无法进行此操作',
  404: '未找到对方或内容已不可用',
  409: '状态已更新，请刷新后查看',
  422: '请检查填写的内容',
}

/** `status` is 0 when no refusal came. */
export const noticeFor = (status: number): string =>
  status < 400 || status >= 500 || status === 401 || status === 429
    ? SOCIAL_OFFLINE_NOTICE
    : (NOTICES[status] ?? '暂时未完成，请稍后再试')
