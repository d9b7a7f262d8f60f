import call from './call'

/** What a call's guest waits for beside the first texts. The later ones include it. */
export default [call] as const
