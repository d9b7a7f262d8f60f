/*
 * Checks the rules of membership that decide who may manage an organisation, which invitations are
 * still open and which seats are paid for. They are pure functions, so plain tables of input and
 * expected answer are enough, with no store or service set up.
 */
import { expect, it } from 'vitest'
import {
  canManageEnterprise,
  EnterpriseInvitationStatus,
  EnterpriseMemberRole,
  isInvitationPending,
  isMemberSubscribed,
} from './membership'

const { ADMIN, MEMBER, OWNER } = EnterpriseMemberRole
const { ACCEPTED, EXPIRED, PENDING } = EnterpriseInvitationStatus
/**
 * Leaves out invitationStatus on purpose of the first row: an owner without one is still allowed.
 */
const joined = { enterpriseAccountId: 1, memberStatus: 'joined' }

// Each refused row breaks a single condition, so a failure points at the check that was lost.
it.each([
  ['an owner', joined, OWNER, true],
  ['an administrator who accepted', { ...joined, invitationStatus: ACCEPTED }, ADMIN, true],
  ['a member', joined, MEMBER, false],
  ['someone without a role', joined, undefined, false],
  ['an owner without an account', { memberStatus: 'joined' }, OWNER, false],
  ['an owner with a seat of their own', { ...joined, memberStatus: 'subscribed' }, OWNER, false],
  ['an administrator who was only invited', { ...joined, invitationStatus: PENDING }, ADMIN, false],
])('decides whether %s manages the organisation', (_, member, role, allowed) => {
  expect(canManageEnterprise(member, role)).toBe(allowed)
})

it('tells open invitations and paid seats', () => {
  // Absent and null mean that there is no invitation, while an expired one still counts as
  // pending.
  const statuses = [undefined, null, PENDING, ACCEPTED, EXPIRED]
  expect(statuses.map((invitationStatus) => isInvitationPending({ invitationStatus }))).toEqual([
    false,
    false,
    true,
    false,
    true,
  ])
  const members = ['subscribed', 'paused', 'joined', 'pending', undefined]
  expect(members.map((memberStatus) => isMemberSubscribed({ memberStatus }))).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})
