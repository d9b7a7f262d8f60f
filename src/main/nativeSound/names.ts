/** The virtual microphone, as other applications list it. */
export const TRANSLATION_MIC_NAME = 'Vavuze ZI Translation Mic'
