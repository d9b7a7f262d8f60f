/*
 * Packs named contents into one ZIP archive held in memory. Each file becomes a local header, its
 * name and its deflated bytes, while a matching directory entry is gathered beside it. The
 * directory and its end record come last, when the offset and size of everything before them are
 * known.
 */
import { crc32, deflateRawSync } from 'node:zlib'

const LOCAL_HEADER = 0x04034b50
const DIRECTORY_ENTRY = 0x02014b50
const DIRECTORY_END = 0x06054b50
const VERSION = 20
const UTF8_NAMES = 0x0800
const DEFLATED = 8
const FIRST_OF_JANUARY_1980 = 0x21

const words = (...values: number[]): Buffer => Buffer.from(Uint16Array.from(values).buffer)
const longs = (...values: number[]): Buffer => Buffer.from(Uint32Array.from(values).buffer)

/** A ZIP archive of files by their names. */
export function toZip(files: Record<string, Buffer | string>): Buffer {
  const entries: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const [path, content] of Object.entries(files)) {
    const name = Buffer.from(path)
    const packed = deflateRawSync(content)
    // These 26 bytes read the same in the local header and in the directory entry, so they are
    // built once.
    const facts = Buffer.concat([
      words(VERSION, UTF8_NAMES, DEFLATED, 0, FIRST_OF_JANUARY_1980),
      longs(crc32(content), packed.length, Buffer.byteLength(content)),
      words(name.length, 0),
    ])
    const entry = Buffer.concat([longs(LOCAL_HEADER), facts, name, packed])
    entries.push(entry)
    // The offset is where this file's local header starts, so it is taken before the entry's
    // length is added.
    directory.push(longs(DIRECTORY_ENTRY), words(VERSION), facts, words(0, 0, 0), longs(0, offset), name)
    offset += entry.length
  }
  const listing = Buffer.concat(directory)
  const count = words(0, 0, entries.length, entries.length)
  return Buffer.concat([
    ...entries,
    listing,
    longs(DIRECTORY_END),
    count,
    longs(listing.length, offset),
    words(0),
  ])
}
