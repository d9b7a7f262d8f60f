/**
 * Guides a new user through a task in six steps: sound source, languages, start, playback,
 * keywords, end. The numbers in the keys carry the order and the texts build on it, so a step put
 * in between means renumbering those after it.
 */
export default {
  title: 'User Guide',
  step1Description:
    'Choose what you want to translate: the microphone, the sound of your computer, or both at once.',
  step2Description: 'Pick the language that is spoken and the language that you want to read and hear.',
  step3Description:
    'Click start. The original text and its translation appear side by side while people speak.',
  step4Description: 'Turn on voice playback in a panel to hear the translation read aloud.',
  step5Description:
    'Give the AI assistant your keywords and context, so that names and technical terms are translated correctly.',
  step6Description:
    'End the task when you are done. The transcript and its AI summary are kept in your meeting records.',
}
