/**
 * Tells one-way translation from a meeting translated both ways.
 */
export default {
  translationMode: 'Translation mode',
  translationModeDesc: 'Translates what you hear, in one direction',
  meetingMode: 'Meeting mode',
  meetingModeDesc: 'Translates both sides of a conversation',
}
