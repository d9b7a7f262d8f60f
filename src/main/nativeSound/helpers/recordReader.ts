/** A line of a helper's output. Its type says which other fields it has. */
export type HelperRecord = Record<string, unknown>

export interface RecordListener {
  hearRecord(record: HelperRecord): void
  /** A line that is no record; the next one may be. */
  hearUnreadable(line: string, error: unknown): void
}

function parseRecord(line: string): HelperRecord {
  const value: unknown = JSON.parse(line)
  if (typeof value !== 'object' || value === null) throw new TypeError('Not a record')
  return value as HelperRecord
}

/** Reads the output of a helper, which comes in pieces that know nothing of lines. */
export function createRecordReader({ hearRecord, hearUnreadable }: RecordListener): (text: string) => void {
  let unfinished = ''
  return (text) => {
    const lines = text.split('\n')
    lines[0] = unfinished + lines[0]!
    unfinished = lines.pop()!
    for (const line of lines.map((one) => one.trim()).filter(Boolean)) {
      let record: HelperRecord
      try {
        record = parseRecord(line)
      } catch (error) {
        hearUnreadable(line, error)
        continue
      }
      hearRecord(record)
    }
  }
}
