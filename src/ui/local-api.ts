import { agent } from './agent'

/** The lists of the data record, by path; a failure carries the sentence to show. */
export const callLocalApi: ReturnType<typeof agent>['request'] = (path, options) => agent().request(path, options)
