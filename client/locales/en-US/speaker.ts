/**
 * Words the editing of speakers in a transcript. Deleting a speaker keeps what was said: the text
 * moves to the one named in {defaultSpeaker}. A paragraph still in progress cannot be edited yet,
 * and a failed load has two texts, one of which announces that a retry is under way.
 */
export default {
  changeSpeaker: 'Change Speaker',
  color: 'Color',
  rename: 'Rename',
  delete: 'Delete',
  batchModifySpeakerName: 'Batch modify speaker name',
  deleteMergeDescription: 'All content from this speaker will be merged into {defaultSpeaker}.',
  profileSaveFailed: 'Failed to save speaker changes',
  paragraphChangeFailed: 'Failed to change the paragraph speaker',
  paragraphInProgressTip:
    'This paragraph is still in progress. Speaker information can be edited after it ends.',
  deleteFailed: 'Failed to delete the speaker',
  loadChangesFailed: 'Failed to load speaker changes',
  loadChangesRetrying: 'Failed to load speaker changes. Retrying...',
}
