/*
 * Keeps the chosen theme and the system's last known one, and tells listeners `source` at every
 * choice but `updated` only when the resulting darkness changes.
 */
import { EventEmitter } from 'node:events'
import type { NativeTheme } from 'electron'

type Source = NativeTheme['themeSource']

class Theme extends EventEmitter {
  private source: Source = 'system'
  private isSystemDark = false

  get themeSource(): Source {
    return this.source
  }

  set themeSource(source: Source) {
    // Compared before and after: going from `system` on a dark system to `dark` emits `source` but
    // no `updated`.
    const wasDark = this.shouldUseDarkColors
    this.source = source
    this.emit('source')
    if (this.shouldUseDarkColors !== wasDark) this.emit('updated')
  }

  get shouldUseDarkColors(): boolean {
    return this.source === 'system' ? this.isSystemDark : this.source === 'dark'
  }

  /** A page tells the system's theme only while none is forced on it. */
  hearSystem(isDark: boolean): void {
    if (this.source !== 'system' || isDark === this.isSystemDark) return
    this.isSystemDark = isDark
    this.emit('updated')
  }
}

export const nativeTheme = new Theme()
