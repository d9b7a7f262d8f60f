/** Errors that know what to tell the user. */
export { resolveUserErrorMessage, type UserMessageError, withUserMessage } from './userMessage'
