/*
 * Limits how long a promise may take, rejecting with a `PluginTimeout`.
 */
import { withinTime } from '@shared/util/time'

export class PluginTimeout extends Error {}

export const bounded = <T>(limitMs: number, work: Promise<T>, text: string): Promise<T> =>
  withinTime(limitMs, work, () => new PluginTimeout(text))
