/**
 * Words the general outcomes of requests and of copying. Missing permission, missing resources,
 * server errors and network errors are told apart so that the user knows whether waiting, logging
 * in or checking the connection can help. The copy texts are fragments: copiedToClipboard starts
 * with a space because it follows a noun, as in "Content" + " copied to clipboard", so trimming it
 * would join the two words.
 */
export default {
  request: {
    loading: 'Loading...',
    operationFailed: 'Operation failed',
    loginExpired: 'Login expired, please login again',
    networkError: 'Network error, please check your network status',
    noPermission: 'No permission to access this resource',
    resourceNotFound: 'Requested resource not found',
    serverError: 'Server error',
    requestFailed: 'Request failed',
    networkConnectionError: 'Network error, please check your network connection',
    requestConfigError: 'Request configuration error',
    enterpriseAccountNotFound: 'Enterprise account not found, switched to personal account',
  },
  copy: {
    nothingToCopy: 'Nothing to copy',
    copyFailed: 'Copy failed',
    content: 'Content',
    copiedToClipboard: ' copied to clipboard',
  },
}
