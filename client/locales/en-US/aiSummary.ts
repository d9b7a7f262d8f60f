/**
 * Follows a summary from its start to its end, with separate messages for a failed connection, a
 * failed start and a failed stop. The inputTooShort message needs {minChars} from its caller: with
 * 200 it reads "Content under 200 characters cannot be summarized".
 */
export default {
  startSummary: 'Start Summary',
  starting: 'Starting...',
  completed: 'Summary Completed',
  stopSuccess: 'Stop Success',
  errorOccurred: 'An error occurred',
  taskRunning: 'Task is running',
  connectionFailed: 'Connection failed, please try again',
  startTaskFailed: 'Failed to start task, please try again',
  stopTaskFailed: 'Failed to stop task, please try again',
  aiGenerated: '(AI Generated)',
  errors: {
    inputTooShort: 'Content under {minChars} characters cannot be summarized',
    contentInappropriate:
      'The current content contains sensitive words, so AI summary generation is temporarily unavailable. You can copy the original text and organize or summarize it yourself.',
  },
  languages: {
    traditionalChinese: 'Traditional Chinese',
  },
  stopFailed: 'Failed to stop the summary',
  summaryFinished: 'Summary finished',
}
