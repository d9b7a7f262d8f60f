import call from './call'
import share from './share'

/** What a call's guest and a presentation's viewer wait for beside the first texts. The later ones include it. */
export default [call, share] as const
