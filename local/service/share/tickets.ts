/** A ticket lets one user open the socket of one share, for a short while. */
import { randomUUID } from 'node:crypto'
import type { World } from '../world'
import type { Share } from './shares'

interface Ticket {
  code: string
  userId: string
  expiresAt: number
}

export const allTickets = (world: World): Map<string, Ticket> => world.area('share tickets', () => new Map())

export function issueTicket(world: World, { code }: Share, userId: string) {
  const tickets = allTickets(world)
  // Tickets that ran out are cleared here, when another is issued, so the map doesn't grow without
  // end. Deleting from a Map during its own iteration is allowed.
  for (const [id, { expiresAt }] of tickets) if (expiresAt <= Date.now()) tickets.delete(id)
  const ticket = { joinTicket: randomUUID(), joinTicketExpiresAt: Date.now() + world.settings.shareTicketMs }
  tickets.set(ticket.joinTicket, { code, userId, expiresAt: ticket.joinTicketExpiresAt })
  return ticket
}

/**
 * Code, user and time must all fit; an unknown id fails at the first comparison. Checking doesn't
 * use the ticket up: it holds until the moment it expires.
 */
export function isTicketValid(world: World, id: string, { code }: Share, userId: string): boolean {
  const ticket = allTickets(world).get(id)
  return ticket?.code === code && ticket.userId === userId && ticket.expiresAt > Date.now()
}
