/** A TrueType font inside a PDF. Its text stays written in UTF-16, so that it can be read back from the file. */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { deflateSync } from 'node:zlib'

const FOLDER = 'dejavu-fonts-ttf/ttf'
/**
 * The last code that fits in 16 bits. Characters beyond it have no place in the glyph table and
 * count as missing.
 */
const LAST_CHARACTER = 0xffff

export interface EmbeddedFont {
  has(character: string): boolean
  /** Share of the type size. */
  widthOf(character: string): number
  /** Its objects, the first of which is the font itself. They are numbered from `first` on. */
  objects(first: number, characters: Iterable<string>): string[]
}

/**
 * Latin-1 maps each byte to one character, so the string's length equals its length in bytes. The
 * length and offset sums of the PDF depend on that.
 */
const stream = (content: Buffer, entries = ''): string => {
  const packed = deflateSync(content)
  return `<</Length ${packed.length}/Filter/FlateDecode${entries}>>\nstream\n${packed.toString('latin1')}\nendstream`
}

/**
 * The file's directory starts at byte 12 with 16 bytes for each table: name, checksum, offset and
 * length. The tables are views into the file, not copies.
 */
function tablesOf(file: Buffer): Map<string, Buffer> {
  return new Map(
    Array.from({ length: file.readUInt16BE(4) }, (_, at) => {
      const entry = file.subarray(12 + at * 16)
      const offset = entry.readUInt32BE(8)
      return [entry.toString('latin1', 0, 4), file.subarray(offset, offset + entry.readUInt32BE(12))]
    }),
  )
}

/** The number of the glyph for each character, from the segments of the font's Windows table. */
function glyphNumbers(table: Buffer): Uint16Array {
  const glyphs = new Uint16Array(LAST_CHARACTER + 1)
  const places = Array.from({ length: table.readUInt16BE(2) }, (_, at) => table.readUInt32BE(8 + at * 8))
  // Takes the first subtable of format 4, the one whose layout is read below.
  const map = places.map((place) => table.subarray(place)).find((one) => one.readUInt16BE(0) === 4)!
  // This is twice the number of segments, which is the length in bytes of each array of 16-bit
  // values. With three segments it is 6: the ends start at 14, the starts at 22, the shifts at 28
  // and the offsets at 34, with two unused bytes after the ends.
  const size = map.readUInt16BE(6)
  for (let at = 0; at < size; at += 2) {
    const end = map.readUInt16BE(14 + at)
    const start = map.readUInt16BE(16 + size + at)
    const shift = map.readUInt16BE(16 + 2 * size + at)
    const list = 16 + 3 * size + at
    const offset = map.readUInt16BE(list)
    // Stops short of 0xffff, the code of the segment that closes the table.
    for (let code = start; code <= end && code < LAST_CHARACTER; code++) {
      // An offset counts from the place where it is itself stored, and leads to a list of glyphs.
      // Without one the code is shifted directly, modulo 65,536: code 65 with shift 65,507 gives
      // glyph 36. A zero in the list means no glyph and must not be shifted.
      const found = offset ? map.readUInt16BE(list + offset + 2 * (code - start)) : code
      glyphs[code] = found ? (found + shift) & LAST_CHARACTER : 0
    }
  }
  return glyphs
}

/**
 * Reads and parses the file on each call, so callers should keep the result.
 */
export function openFont(name: string): EmbeddedFont {
  const file = readFileSync(createRequire(import.meta.url).resolve(`${FOLDER}/${name}.ttf`))
  const tables = tablesOf(file)
  const glyphs = glyphNumbers(tables.get('cmap')!)
  const unitsPerSize = tables.get('head')!.readUInt16BE(18)
  // Glyphs past the last entry of the width table share its width, hence the minimum below.
  const lastWidth = tables.get('hhea')!.readUInt16BE(34) - 1
  const glyphOf = (character: string): number => glyphs[character.codePointAt(0)!] ?? 0
  const widthOf = (character: string): number =>
    tables.get('hmtx')!.readUInt16BE(4 * Math.min(glyphOf(character), lastWidth)) / unitsPerSize

  return {
    has: (character) => glyphOf(character) > 0,
    widthOf,
    // Codes in the text are UTF-16, and the third object maps them to glyphs, so widths are listed
    // by code: 0.684 for 'A' becomes 65[684]. The order of the returned objects is fixed, because
    // they refer to each other by number. The glyph table is copied before its bytes are swapped
    // to big-endian; swapping it in place would break later lookups.
    objects(first, characters) {
      const widths = Array.from(
        new Set(characters),
        (one) => `${one.codePointAt(0)}[${Math.round(1000 * widthOf(one))}]`,
      )
      return [
        `<</Type/Font/Subtype/Type0/BaseFont/${name}/Encoding/Identity-H/DescendantFonts[${first + 1} 0 R]>>`,
        `<</Type/Font/Subtype/CIDFontType2/BaseFont/${name}/CIDToGIDMap ${first + 2} 0 R` +
          `/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/W[${widths.join('')}]` +
          `/FontDescriptor<</Type/FontDescriptor/FontName/${name}/Flags 4/FontBBox[-1021 -463 1793 1232]` +
          `/ItalicAngle 0/Ascent 928/Descent -236/CapHeight 729/StemV 80/FontFile2 ${first + 3} 0 R>>>>`,
        stream(Buffer.from(glyphs.buffer.slice(0)).swap16()),
        stream(file, `/Length1 ${file.length}`),
      ]
    },
  }
}
