/** For the content of an element only: quotes stay. */
export const escapeHtml = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')

/** For an attribute in double quotes. */
export const escapeAttribute = (value: unknown): string =>
  escapeHtml(String(value || ''))
    .replace(/"/g, '&quot;')
    .replace(/\n/g, '&#10;')

const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** For both, and for values of any kind. */
export const escapeMarkup = (value: unknown): string => String(value ?? '').replace(/[&<>"']/g, (sign) => SIGNS[sign]!)
