/** What happens when the service refuses to work in the selected organisation. */
import { isAccountPage, RouteName } from '../routes'
import { accountPort } from './ports'

const QUIET_MS = 2000

export interface AccountErrorOptions {
  switchToPersonal?: boolean
  alwaysNavigateHome?: boolean
}

interface Dependencies {
  leaveOrganisation(): void
  reload(): Promise<unknown>
}

async function leaveOrganisationPages(always: boolean): Promise<void> {
  const { name, path } = accountPort.currentRoute()
  // The guest of a call and the viewer of a presentation stay: that is no work in their own account.
  const isAffected = always
    ? isAccountPage(name) && name !== RouteName.HOME
    : name === RouteName.ORGANIZATION || path.includes('/organization')
  if (isAffected) await accountPort.replaceWithHome()
}

export function createAccountErrors({ leaveOrganisation, reload }: Dependencies) {
  /** Many requests fail together; one notice is enough for them all. */
  let isBusy = false

  async function handleAccountError(message: string, options: AccountErrorOptions = {}): Promise<void> {
    if (isBusy) return
    isBusy = true
    try {
      accountPort.toast('warning', { message })
      if (options.switchToPersonal) leaveOrganisation()
      reload().catch((error: unknown) => console.warn('[AccountContext] the reload failed', error))
      await leaveOrganisationPages(options.alwaysNavigateHome === true)
    } catch (error) {
      console.error('[AccountContext] a refused workspace could not be left', error)
    } finally {
      setTimeout(() => {
        isBusy = false
      }, QUIET_MS)
    }
  }

  return {
    handleAccountError,
    handleEnterpriseAccountNotFound: (message: string): Promise<void> =>
      handleAccountError(message, { switchToPersonal: true }),
    handleNoPermission: (message: string): Promise<void> =>
      handleAccountError(message, { alwaysNavigateHome: true }),
  }
}
