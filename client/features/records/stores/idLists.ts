/** Lists of record ids. Each function gives a new list. */
type Ids = readonly number[]

/**
 * A Set keeps the first place of each id: [1, 2] with [2, 3] gives [1, 2, 3].
 */
export const appendUniqueIds = (ids: Ids, added: Ids): number[] => [...new Set([...ids, ...added])]

export function removeIds(ids: Ids, removed: Ids): number[] {
  const gone = new Set(removed)
  return ids.filter((id) => !gone.has(id))
}

/**
 * Ids already held keep their place: [1, 2, 3] with [3, 4] gives [4, 1, 2, 3].
 */
export const prependUniqueIds = (ids: Ids, added: Ids): number[] =>
  appendUniqueIds(removeIds(added, ids), ids)

export const idsOf = (records: readonly { id: number }[]): number[] => [
  ...new Set(records.map(({ id }) => id)),
]
