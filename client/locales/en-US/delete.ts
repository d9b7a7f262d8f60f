/**
 * Confirms the deletion of a record. Only ownedRecordMessage says that the audio recording goes
 * too, so the two messages are not interchangeable.
 */
export default {
  recordTitle: 'Delete Record',
  ownedRecordMessage:
    'Once deleted, the meeting record and its audio recording cannot be recovered. AI will no longer use this record to improve translation quality for you. Please confirm.',
  recordMessage:
    'Deleted records cannot be recovered, and AI will no longer use this record for personalized translation quality optimization. Please confirm.',
  confirm: 'Delete',
  success: 'Delete successful',
  failed: 'Delete failed',
}
