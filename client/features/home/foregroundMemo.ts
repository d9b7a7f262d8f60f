import { isUiForeground } from '@/core/platform'

/** For `v-memo`: what carries it keeps its last picture while the Android app is behind others. */
export const foregroundMemo = (): unknown[] => [isUiForeground.value ? {} : null]
