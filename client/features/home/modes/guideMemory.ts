import { shallowReactive } from 'vue'
import type { AppMode } from './appModes'

/** The modes that have explained themselves since the client started. */
export const shownGuides = shallowReactive(new Set<AppMode>())
