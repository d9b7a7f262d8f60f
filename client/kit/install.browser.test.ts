import { afterEach, expect, it } from 'vitest'
import { toastPort } from '@/core/http'
import { installKit } from './install'
import { painted } from './testing/stage'
import { closeToasts } from './toast'

afterEach(closeToasts)

it('reports calls that fail alike in one toast', async () => {
  installKit()
  for (const message of ['Server error', 'Server error', 'Not allowed', 'Server error']) {
    toastPort.error(message, { onboardingLight: false })
  }
  await painted()
  const shown = [...document.querySelectorAll('.el-message__content')].map((one) => one.textContent)
  expect(shown).toEqual(['Server error', 'Not allowed'])
})
