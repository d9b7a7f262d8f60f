/*
 * Serves an organisation's profile: its creation, name, logo, knowledge base and deletion, joined
 * with the routes for members, first steps and books. The wrappers asMember, asAdministrator and
 * asOwner stand before the handlers and hand them the organisation and, where needed, the member.
 * Handlers then change that organisation object directly. Creation and renaming share one check of
 * the name, and the question whether deletion is allowed shares its rule with the deletion itself.
 */
import * as calls from '../../../src/shared/service/organisation'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { AnyCall, Refusal, Routes } from '../http'
import { regionOf } from '../login'
import { booksOf } from '../organisation/books/books'
import { bookRoutes } from '../organisation/books/routes'
import { firstStepRoutes } from '../organisation/firstSteps'
import { findUpload, issueUploadToken, replaceLogo } from '../organisation/logoStorage'
import { memberRoutes } from '../organisation/members'
import { type Organisation, taskOwnerOf } from '../organisation/model'
import { asAdministrator, asMember, asOwner } from '../organisation/rights'
import { invalid } from '../records/access'
import { endTasksOf } from '../records/removal'
import { createOrganisation, logoUrlOf, membershipsOf } from '../workspaces'
import type { World } from '../world'

/**
 * Both limits count UTF-16 units, as string length does, and a text of exactly the limit is
 * accepted.
 */
const KEYWORDS_MAX_LENGTH = 3000
const CONTEXT_MAX_LENGTH = 800
const NAME_REFUSED = 5001
const NOT_VERIFIED = 5002
const CAPTCHA_POLICY = {
  enabled: true,
  configured: true,
  region: 'sgp',
  prefix: 'local',
  sceneId: 'organisation',
}
/** What the local challenge gives to whoever passes it. */
const CAPTCHA_TOKEN = `passed:${CAPTCHA_POLICY.sceneId}`

/** Only an organisation that has never paid for anything. */
const canDelete = (world: World, organisation: Organisation, call: AnyCall): boolean =>
  booksOf(world, organisation, regionOf(call)).ledger.every(({ kind }) => kind !== 'topUp' && kind !== 'seat')

function profileRoutes(world: World): Routes {
  // Gives the first reason against a name, or undefined when it may be used. The verification
  // comes before the name, so a caller without proof learns nothing about which names are taken.
  // Callers pass the name already trimmed, which is why a name of spaces counts as empty here.
  function refuseName(userId: string, name: string, proof: string | undefined): Refusal | undefined {
    if (world.settings.captcha && proof !== CAPTCHA_TOKEN) {
      return { code: NOT_VERIFIED, msg: 'Please complete the verification first' }
    }
    if (!name) return { code: NAME_REFUSED, msg: 'An organization needs a name' }
    // Only the user's own organisations are compared, and exactly: 'Acme' and 'acme' are two
    // names, and strangers may use the same one.
    const isTaken = membershipsOf(world, userId).some(({ organisation }) => organisation.name === name)
    return isTaken
      ? { code: NAME_REFUSED, msg: 'You already belong to an organization of this name' }
      : undefined
  }

  return serve(calls, {
    'GET /enterprise/captcha_policy': signedIn(world, () => ({
      data: world.settings.captcha ? CAPTCHA_POLICY : { enabled: false, configured: false },
    })),
    'POST /enterprise/create_with_payment': signedIn(world, ({ body }, user) => {
      const name = body.name.trim()
      const refusal = refuseName(user.id, name, body.captchaVerifyParam)
      // The right side of ?? runs only without a refusal, so a refused name creates nothing.
      return refusal ?? { data: { enterpriseId: createOrganisation(world, user.id, name).id } }
    }),

    'GET /enterprise/info': asMember(world, ({ base }, { organisation }) => ({
      data: { logoUrl: logoUrlOf(organisation, base) },
    })),
    'PUT /enterprise/update': asAdministrator(world, ({ body }, { organisation, member }) => {
      const name = body.name.trim()
      const refusal = refuseName(member.userId, name, body.captchaVerifyParam)
      if (!refusal) organisation.name = name
      return refusal ?? {}
    }),

    'GET /enterprise/logo/sts_token': asAdministrator(world, ({ base }, { organisation }) => ({
      data: issueUploadToken(world, organisation, base),
    })),
    'PUT /enterprise/logo': asAdministrator(world, ({ body }, { organisation }) => {
      // The address comes from the client, so it has to match an upload known for this
      // organisation before it can become the logo.
      const path = findUpload(world, organisation, body.logoUrl)
      if (!path) return invalid('No logo was uploaded to this address')
      replaceLogo(world, organisation, path)
      return {}
    }),
    'DELETE /enterprise/logo': asAdministrator(world, (_call, { organisation }) => {
      // Null stands for having no logo.
      replaceLogo(world, organisation, null)
      return {}
    }),

    'POST /enterprise/ai-config': asAdministrator(
      world,
      ({ body: { keywords, context } }, { organisation }) => {
        // Both texts are checked before either is stored, so a refusal leaves the old knowledge
        // base whole. With 3000 characters of keywords and 801 of context, neither is saved.
        if (keywords.length > KEYWORDS_MAX_LENGTH || context.length > CONTEXT_MAX_LENGTH) {
          return invalid('The knowledge base is too long')
        }
        Object.assign(organisation, { keywords, context })
        return {}
      },
    ),

    'GET /enterprise/can_delete': asOwner(world, (call, { organisation }) => ({
      data: canDelete(world, organisation, call),
    })),
    'DELETE /enterprise/delete': asOwner(world, (call, { organisation }) => {
      // The rule is applied again here because a client can call this without asking can_delete
      // first, or after a payment was made in between.
      if (!canDelete(world, organisation, call))
        return invalid('An organization that has paid is deleted by customer service')
      replaceLogo(world, organisation, null)
      // Has to run before the members are emptied below, since the loop finds the tasks through
      // them.
      for (const member of organisation.members) endTasksOf(world, taskOwnerOf(member))
      // The organisation is marked and emptied in place, not taken out of a collection, so code
      // that still holds the object sees isDeleted.
      Object.assign(organisation, {
        isDeleted: true,
        members: [],
        invitations: [],
        keywords: '',
        context: '',
      })
      return {}
    }),
  })
}

export const organisationRoutes = (world: World): Routes => ({
  ...profileRoutes(world),
  ...memberRoutes(world),
  ...firstStepRoutes(world),
  ...bookRoutes(world),
})
