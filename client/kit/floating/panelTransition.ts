import { inject, type InjectionKey, provide } from 'vue'

const PANEL_TRANSITION: InjectionKey<'panel-rise'> = Symbol('panelTransition')

/** Lets every panel and menu below the caller rise into place; `FloatingBox` asks by itself. */
export const providePanelTransition = (): void => provide(PANEL_TRANSITION, 'panel-rise')
export const usePanelTransition = (): 'panel-rise' | undefined => inject(PANEL_TRANSITION, undefined)
