import share from './share'

/** What a presentation's viewer waits for beside the first texts. The later ones include it. */
export default [share] as const
