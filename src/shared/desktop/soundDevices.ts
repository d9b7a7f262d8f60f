/** Inputs that the shell adds to the system, by the names that every application lists. */

/** The virtual microphone: what the client says aloud. */
export const TRANSLATION_MIC_NAME = 'Vavuze ZI Translation Mic'
/** What all other applications on macOS play. */
export const SYSTEM_AUDIO_NAME = 'Vavuze ZI System Audio'
