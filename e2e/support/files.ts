/** Reads downloaded documents back, as a program that opens them would. */
import { crc32, inflateRawSync } from 'node:zlib'
import { expect } from 'vitest'

const DIRECTORY_END_BYTES = 22

/** The files of an archive by name, found through its directory and checked against their sums. */
export function readZip(zip: Buffer): Record<string, Buffer> {
  const end = zip.subarray(-DIRECTORY_END_BYTES)
  expect(end.toString('latin1', 0, 4)).toBe('PK\x05\x06')
  const files: Record<string, Buffer> = {}
  let entry = zip.subarray(end.readUInt32LE(16))
  for (let left = end.readUInt16LE(10); left > 0; left--) {
    const nameEnd = 46 + entry.readUInt16LE(28)
    const local = zip.subarray(entry.readUInt32LE(42))
    const start = 30 + local.readUInt16LE(26) + local.readUInt16LE(28)
    const content = inflateRawSync(local.subarray(start, start + entry.readUInt32LE(20)))
    expect(crc32(content)).toBe(entry.readUInt32LE(16))
    files[entry.toString('utf8', 46, nameEnd)] = content
    entry = entry.subarray(nameEnd + entry.readUInt16LE(30) + entry.readUInt16LE(32))
  }
  return files
}

const readDocx = (docx: Buffer): string =>
  String(readZip(docx)['word/document.xml'])
    .replace(/<[^>]*>/g, '')
    .replace(/&#(\d+);/g, (_, code: string) => String.fromCodePoint(Number(code)))

/** The text that the pages draw, from the objects that the file's table points to. */
function readPdf(pdf: Buffer): string {
  const file = pdf.toString('latin1')
  const table = file.slice(Number(/^%PDF-.*startxref\n(\d+)\n%%EOF/s.exec(file)?.[1]))
  expect(table).toMatch(/^xref/)
  const objects = Array.from(table.matchAll(/(\d{10}) 00000 n/g), ([, offset], at) => {
    const object = file.slice(Number(offset), file.indexOf('endobj', Number(offset)))
    expect(object).toMatch(new RegExp(`^${at + 1} 0 obj`))
    return object
  })
  return Array.from(objects.join('').matchAll(/\/(\w+) \d+ Tf <(\w+)> Tj/g), ([, font, hex]) => {
    const bytes = Buffer.from(hex!, 'hex')
    return font === 'plain' || font === 'bold' ? bytes.toString('latin1') : bytes.swap16().toString('utf16le')
  }).join('')
}

/** The text of a Markdown, DOCX or PDF file. */
export function readDocument(name: string, content: Buffer): string {
  if (name.endsWith('.docx')) return readDocx(content)
  return name.endsWith('.pdf') ? readPdf(content) : String(content).replace(/\\(.)/g, '$1')
}
