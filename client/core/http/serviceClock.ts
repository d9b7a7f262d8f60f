/** The service's clock. People's own go wrong: by minutes, and by hours where they set them by hand. */
import type { AxiosResponse } from 'axios'

/** An answer takes a while, and names whole seconds. */
const SAME_WITHIN_MS = 30_000

let aheadMs = 0

/** A service on another origin has to expose its header `Date`. Without it, this device's clock counts. */
export function followServiceClock({ headers }: AxiosResponse): void {
  const differenceMs = Date.parse(String(headers.date)) - Date.now()
  if (Math.abs(differenceMs - aheadMs) > SAME_WITHIN_MS) aheadMs = differenceMs
}

/** What this device's clock shows at a time that the service has named. */
export const toOwnTime = (serviceMs: number): number => serviceMs - aheadMs
