/**
 * Warns that the chosen model may suit a language pair badly, and offers to continue, switch or
 * silence the warning.
 */
export default {
  title: 'Check your model',
  message: 'The selected model may be less accurate for this language pair.',
  tip: 'Rovuze 1.1 is recommended for professional use.',
  continue: 'Continue anyway',
  switchTo11: 'Switch to 1.1',
  notShowAgain: "Don't show again",
}
