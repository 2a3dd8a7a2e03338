/** For the content of an element only: quotes stay. */
export const escapeHtml = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;')

/** For an attribute in double quotes. */
export const escapeAttribute = (value: unknown): string =>
  escapeHtml(String(value || ''))
    .replace(/"/g, '&quot;')
    .replace(/\n/g, '&#10;')
