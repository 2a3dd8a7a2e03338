import { agent } from './agent'

/** The lists of the data record, by path; a failure carries the sentence to show. */
export const callLocalApi = <Answer = unknown>(
  path: string,
  options?: { method?: string; body?: Record<string, unknown> },
): Promise<Answer> => agent().request<Answer>(path, options)
