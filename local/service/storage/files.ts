import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'

const ENDING = '.data'

const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/**
 * A folder of values, a file each, in the format of `structuredClone`. Everything is synchronous, so that
 * it also works while the process exits.
 */
export class StoredFiles {
  /** What each file holds, as far as this process has read or written it. */
  private readonly onDisk = new Map<string, Buffer>()
  /** Files whose failure was told; a full disk would otherwise be told twice a second. */
  private readonly failing = new Set<string>()

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true })
  }

  names(): string[] {
    return readdirSync(this.folder)
      .filter((file) => file.endsWith(ENDING))
      .map((file) => file.slice(0, -ENDING.length))
  }

  /** Hands a file's value to `take`. A file that can't be decoded, or that `take` throws on, is set aside. */
  read(name: string, take: (value: unknown) => void): void {
    const path = this.pathOf(name)
    const bytes = readFileSync(path)
    try {
      take(deserialize(bytes))
      this.onDisk.set(name, bytes)
    } catch {
      const aside = `${path}.damaged-${Date.now()}`
      renameSync(path, aside)
      console.warn(`Local service: a damaged file was set aside as ${aside}.`)
    }
  }

  /** Makes the folder hold these values: writes what has changed, in order, and removes what is gone. */
  keep(values: Map<string, unknown>): void {
    for (const [name, value] of values) this.attempt(name, () => this.write(name, serialize(value)))
    for (const name of this.onDisk.keys()) {
      if (!values.has(name)) this.attempt(name, () => this.remove(name))
    }
  }

  private pathOf(name: string): string {
    return join(this.folder, name + ENDING)
  }

  private write(name: string, bytes: Buffer): void {
    if (this.onDisk.get(name)?.equals(bytes)) return
    const path = this.pathOf(name)
    writeFileSync(`${path}.new`, bytes, { flush: true })
    renameSync(`${path}.new`, path)
    this.onDisk.set(name, bytes)
  }

  private remove(name: string): void {
    rmSync(this.pathOf(name), { force: true })
    this.onDisk.delete(name)
  }

  private attempt(name: string, change: () => void): void {
    try {
      change()
      this.failing.delete(name)
    } catch (error) {
      if (!this.failing.has(name)) console.warn(`Local service: ${name} was not saved (${reasonOf(error)}).`)
      this.failing.add(name)
    }
  }
}
