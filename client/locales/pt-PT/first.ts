import bootFailure from './bootFailure'
import common from './common'
import entries from './entries'
import home from './home'

/** What the first screen waits for. */
export default [bootFailure, common, entries, home] as const
