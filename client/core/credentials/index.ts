/** Who is signed in, the same in every window: the only place where a credential is read and written. */
export { ensureClientInstanceId, getClientInstanceId } from './clientInstance'
export {
  commitAuthCredentials,
  commitRefreshedToken,
  type CredentialListener,
  invalidateCredentials,
  runAuthCommit,
  subscribeCredentials,
} from './commit'
export { type AuthCredentials, readCredentials, sameAccount, sameCredentials } from './record'
export { initAuthCredentialStore } from './start'
export { credentialIdentityKey, type TokenIdentity, tokenIdentity } from './token'
