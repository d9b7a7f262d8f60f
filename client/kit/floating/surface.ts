import { inject, type InjectionKey, provide, type Ref } from 'vue'

type Surface = Readonly<Ref<HTMLElement | undefined>>

/**
 * The element that what floats inside a dialog is drawn into. Drawn elsewhere it could not take the
 * focus, which a dialog holds.
 */
const SURFACE: InjectionKey<Surface> = Symbol('floatingSurface')

export const provideFloatingSurface = (surface: Surface): void => provide(SURFACE, surface)
export const useFloatingSurface = (): Surface | undefined => inject(SURFACE, undefined)
