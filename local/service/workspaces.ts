import type { World } from './world'

export interface Organisation {
  enterpriseAccountId: number
  enterpriseId: number
  enterpriseName: string
  logoUrl: string | null
  /** 1 owner, 2 member, 3 administrator. */
  role: number
}

const OWNER = 1

const organisation = (number: number, enterpriseName: string, role: number): Organisation => ({
  enterpriseAccountId: 500 + number,
  enterpriseId: 70 + number,
  enterpriseName,
  logoUrl: null,
  role,
})

const ORGANISATIONS: readonly Organisation[] = [
  organisation(1, 'Northlight Logistics', 1),
  organisation(2, 'Harbour Clinic', 2),
  organisation(3, 'Lindgren Studio', 2),
]

/** What each user has answered to invitations, by organisation. */
const answers = (world: World, userId: string): Map<number, 'accepted' | 'declined'> =>
  world.area(`invitations of ${userId}`, () => new Map())

/** The organisations that users have created, oldest first. */
const created = (world: World): { ownerId: string; organisation: Organisation }[] =>
  world.area('created organisations', () => [])

export function createOrganisation(world: World, ownerId: string, name: string): Organisation {
  const made = organisation(ORGANISATIONS.length + created(world).length + 1, name, OWNER)
  created(world).push({ ownerId, organisation: made })
  return made
}

export function organisationsOf(world: World, userId: string): Organisation[] {
  const answered = answers(world, userId)
  const joined = ORGANISATIONS.filter(
    ({ enterpriseId }, index) =>
      index < world.settings.organisations || answered.get(enterpriseId) === 'accepted',
  )
  const owned = created(world).filter(({ ownerId }) => ownerId === userId)
  return [...joined, ...owned.map((one) => one.organisation)]
}

export const belongsTo = (world: World, userId: string, enterpriseAccountId: string): boolean =>
  organisationsOf(world, userId).some((one) => String(one.enterpriseAccountId) === enterpriseAccountId)

export function invitationsOf(world: World, userId: string) {
  const answered = answers(world, userId)
  return ORGANISATIONS.slice(world.settings.organisations)
    .slice(0, world.settings.invitations)
    .filter(({ enterpriseId }) => !answered.has(enterpriseId))
    .map(({ enterpriseId, enterpriseName }) => ({
      id: 9000 + enterpriseId,
      enterpriseId,
      enterpriseName,
      expired: false,
    }))
}

/** False when no such invitation waits for the user. */
export function answerInvitation(
  world: World,
  userId: string,
  invitationId: number,
  answer: 'accepted' | 'declined',
): boolean {
  const invitation = invitationsOf(world, userId).find(({ id }) => id === invitationId)
  if (!invitation) return false
  answers(world, userId).set(invitation.enterpriseId, answer)
  return true
}
