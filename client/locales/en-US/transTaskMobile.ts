/**
 * Words the mobile record view, telling apart records still loading, none existing and none
 * selected yet.
 */
export default {
  loadingRecords: 'Loading meeting records',
  recordList: 'Record List',
  pleaseSelectRecord: 'Please select a meeting record',
  original: 'Original',
  aiSummary: 'Summary',
  noRecords: 'No meeting records',
}
