/** Made-up organisations. Whoever signs in with the address of one of their people is that person. */
import { EnterpriseInvitationStatus, EnterpriseMemberRole } from '../../../src/shared/service/organisation'
import type { World } from '../world'
import { bookSampleUsage } from './books/sampleUsage'
import { addInvitation, addMember, addOrganisation, allOrganisations, type Organisation } from './model'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole
const DAY_MS = 86_400_000
/**
 * The samples take 71, 72 and 73 by their place in the list. `model.ts` numbers new organisations
 * from 74, so a fourth sample would collide with the first of those unless that start is raised.
 */
const FIRST_ID = 71

/**
 * What is left out has a meaning: no `name` gives a null display name, no `role` an ordinary
 * member, and no `term` a person without a seat, for whom `isPaused` and `isEnding` have no
 * effect.
 */
interface Person {
  /** Before the at sign. */
  mailbox: string
  name?: string
  role?: EnterpriseMemberRole
  joinedDaysAgo: number
  /** Months of a seat's term. The seat began when the person joined. */
  term?: number
  isPaused?: boolean
  /**
   * The seat isn't renewed after its term; turned round, this becomes `renewNext`.
   */
  isEnding?: boolean
  /**
   * Hours, as in `Member`.
   */
  usageLimit?: number
}

interface Sample {
  name: string
  domain: string
  keywords: string
  context: string
  people: readonly Person[]
  /**
   * Mailboxes at the same domain. Their invitations are sent at the moment the sample is made, so
   * they stay open for a day from then.
   */
  invited?: readonly string[]
  declined?: readonly string[]
}

/**
 * Order matters here: the place of a sample gives its number, and the place of a person their
 * account. Append rather than insert, or the numbers of those behind will shift.
 */
export const SAMPLES: readonly Sample[] = [
  {
    name: 'Northlight Logistics',
    domain: 'northlight.example',
    keywords: 'handover,site plan',
    context: 'We install and maintain devices in warehouses.',
    people: [
      { mailbox: 'maya', name: 'Maya Lindqvist', role: OWNER, joinedDaysAgo: 400, term: 12 },
      { mailbox: 'tomas', name: 'Tomás Ferreira', role: ADMIN, joinedDaysAgo: 392, term: 12 },
      { mailbox: 'wei', name: 'Chen Wei', role: ADMIN, joinedDaysAgo: 380, term: 12, usageLimit: 160 },
      { mailbox: 'amara', name: 'Amara Okafor', joinedDaysAgo: 371, term: 12, usageLimit: 120 },
      { mailbox: 'jonas', name: 'Jonas Becker', joinedDaysAgo: 361, term: 12, isEnding: true },
      { mailbox: 'haruka', name: '佐藤 遥', joinedDaysAgo: 318, term: 1 },
      { mailbox: 'priya', name: 'Priya Raman', joinedDaysAgo: 290 },
      { mailbox: 'lucia', name: 'Lucía Ortega', joinedDaysAgo: 266, term: 1, isPaused: true },
      { mailbox: 'omar', name: 'Omar Haddad', joinedDaysAgo: 240, term: 1 },
      { mailbox: 'elise', name: 'Élise Moreau', joinedDaysAgo: 205, term: 12 },
      { mailbox: 'minjun', name: 'Park Min-jun', joinedDaysAgo: 179, term: 1, isEnding: true },
      { mailbox: 'front.desk', joinedDaysAgo: 150, usageLimit: 40 },
      { mailbox: 'giulia', name: 'Giulia Conti', joinedDaysAgo: 112, term: 1 },
      { mailbox: 'daniel', name: 'Daniel Novak', joinedDaysAgo: 75 },
      { mailbox: 'sofia', name: 'Sofia Petrova', joinedDaysAgo: 44, term: 12 },
      { mailbox: 'noah', joinedDaysAgo: 9 },
    ],
    invited: ['ingrid', 'rafael'],
    declined: ['viktor'],
  },
  {
    name: 'Harbour Clinic',
    domain: 'harbour-clinic.example',
    keywords: 'triage,MRI = magnetic resonance imaging',
    context: 'An outpatient clinic for seafarers and port workers.',
    people: [
      { mailbox: 'helen', name: 'Dr Helen Marsh', role: OWNER, joinedDaysAgo: 120, term: 12 },
      { mailbox: 'reception', joinedDaysAgo: 96, term: 1 },
    ],
  },
  {
    name: 'Lindgren Studio',
    domain: 'lindgren.example',
    keywords: '',
    context: '',
    people: [{ mailbox: 'erik', name: 'Erik Lindgren', role: OWNER, joinedDaysAgo: 20 }],
  },
]

function addSample(world: World, id: number, sample: Sample): Organisation {
  const { name, domain, keywords, context, people, invited = [], declined = [] } = sample
  const daysAgo = (days: number): number => Date.now() - days * DAY_MS
  // The first person's joining dates the organisation, so nobody in the list should have joined
  // earlier.
  const createdAt = daysAgo(people[0]!.joinedDaysAgo)
  const organisation = addOrganisation(world, { id, name, keywords, context, createdAt, isSample: true })
  people.forEach(({ term, isPaused = false, isEnding = false, ...person }, index) => {
    const joinedAt = daysAgo(person.joinedDaysAgo)
    addMember(world, organisation, {
      accountId: id * 10_000 + index + 1,
      target: `${person.mailbox}@${domain}`,
      displayName: person.name ?? null,
      role: person.role ?? MEMBER,
      usageLimit: person.usageLimit ?? null,
      joinedAt,
      seat: term ? { startedAt: joinedAt, creditMonth: term, isPaused, renewNext: !isEnding } : null,
    })
  })
  for (const mailbox of invited) addInvitation(world, organisation, `${mailbox}@${domain}`)
  for (const mailbox of declined) {
    // `addInvitation` starts each one as pending and returns the very object that it stored, so
    // changing the status here changes it in the organisation.
    addInvitation(world, organisation, `${mailbox}@${domain}`).status = EnterpriseInvitationStatus.DECLINED
  }
  // Comes after the members are added, as it is given nothing but the organisation to work from.
  bookSampleUsage(world, organisation)
  return organisation
}

/**
 * Undefined until `sampleOrganisation` has made it. `isDeleted` isn't looked at, so a sample
 * marked as deleted is still found and not made a second time.
 */
export const findSample = (world: World, index: number): Organisation | undefined =>
  allOrganisations(world).find(({ id }) => id === FIRST_ID + index)

/** Made when it is first asked for. */
export const sampleOrganisation = (world: World, index: number): Organisation =>
  findSample(world, index) ?? addSample(world, FIRST_ID + index, SAMPLES[index]!)
