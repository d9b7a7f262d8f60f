import * as calls from '../../../src/shared/service/organisation'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Routes } from '../http'
import { createOrganisation, organisationsOf } from '../workspaces'
import type { World } from '../world'

const NAME_REFUSED = 5001

export function organisationRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/captcha_policy': signedIn(world, () => ({
      data: { enabled: false, configured: false },
    })),
    'POST /enterprise/create_with_payment': signedIn(world, ({ body }, user) => {
      const name = body.name.trim()
      if (!name) return { code: NAME_REFUSED, msg: 'An organization needs a name' }
      if (organisationsOf(world, user.id).some(({ enterpriseName }) => enterpriseName === name)) {
        return { code: NAME_REFUSED, msg: 'You already belong to an organization of this name' }
      }
      return { data: { enterpriseId: createOrganisation(world, user.id, name).enterpriseId } }
    }),
  })
}
