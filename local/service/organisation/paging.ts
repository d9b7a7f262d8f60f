const MAX_PAGE_SIZE = 200

/** The page that a call of the administration asks for. Its pages count from 1. */
export function pageOf<Row>(
  rows: readonly Row[],
  query: { get(name: 'pageNum' | 'pageSize'): string | null },
) {
  const pageNum = Math.max(1, Math.floor(Number(query.get('pageNum')) || 1))
  const pageSize = Math.min(MAX_PAGE_SIZE, Math.max(1, Math.floor(Number(query.get('pageSize')) || 10)))
  return { records: rows.slice((pageNum - 1) * pageSize, pageNum * pageSize), total: rows.length, pageSize }
}
