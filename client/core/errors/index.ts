/** Errors that know what to tell the user. */
export { resolveUserErrorMessage, withUserMessage } from './userMessage'
