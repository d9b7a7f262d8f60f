import { onScopeDispose } from 'vue'
import { desktopApi, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'

const HOLD_MS = 800

export interface LogoLongPress {
  logoPointerHandlers: Record<'pointerdown' | 'pointerup' | 'pointerleave' | 'pointercancel', () => void>
  /** True once after a long press: the click that ends it is no click. */
  consumeLogoLongPress(): boolean
}

/** For people who test the shell: it can load the client of the other test stage. */
async function offerOtherStage(): Promise<void> {
  const runtimeEnv = desktopApi()?.runtimeEnv
  if (!runtimeEnv) return
  try {
    const { switchEnabled, currentStage, nextStage } = await runtimeEnv.getStatus()
    if (!switchEnabled || (nextStage !== 'dev' && nextStage !== 'test')) return
    const question = `当前环境：${currentStage}。是否切换到 ${nextStage}？\n切换后会重新加载，并需要重新登录。`
    if (window.confirm(question)) await runtimeEnv.switchTo(nextStage)
  } catch (error) {
    console.warn('[Home] the stage was not switched:', error)
  }
}

/** Holding the logo offers another stage, in shells that were built for it. */
export function useLogoLongPressEnvSwitch(): LogoLongPress {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hasFired = false

  const cancel = (): void => clearTimeout(timer)
  function press(): void {
    hasFired = false
    cancel()
    if (!isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_RUNTIME_ENV_SWITCH)) return
    timer = setTimeout(() => {
      hasFired = true
      void offerOtherStage()
    }, HOLD_MS)
  }
  onScopeDispose(cancel)

  return {
    logoPointerHandlers: {
      pointerdown: press,
      pointerup: cancel,
      pointerleave: cancel,
      pointercancel: cancel,
    },
    consumeLogoLongPress() {
      const fired = hasFired
      hasFired = false
      return fired
    },
  }
}
