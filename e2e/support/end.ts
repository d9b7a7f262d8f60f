import { afterAll } from 'vitest'
import { closeBrowsers } from './stage'

// Runs in every journey's file, after its own hooks.
afterAll(closeBrowsers)
