// @vitest-environment node
import { expect, it } from 'vitest'
import { classifyShellUpdateFailure, classifyUpdateErrorMessage } from './shellFailures'

// Each row pairs a raw message with the code expected from it, null where nothing fits. 999 gives
// null because the status pattern takes only 100 to 599.
it.each([
  ['net::ERR_NAME_NOT_RESOLVED', 'ERR_NAME_NOT_RESOLVED'],
  [' err_timed_out (-7) ', 'ERR_TIMED_OUT'],
  ['HttpError: HTTP_ERROR_404 "method: GET"', 'HTTP_ERROR_404'],
  ['server answered with status 503', 'HTTP_ERROR_503'],
  ['Request timed out', 'request_timeout'],
  ['sha512 checksum mismatch, expected a', 'checksum_mismatch'],
  ['latest.yml doesn’t exist', null],
  ["Update info doesn't contain nor sha256 neither sha512 checksum", 'invalid_update_info'],
  ['Received data length 5 is not equal to 6', 'download_size_mismatch'],
  ['status 999', null],
  ['', null],
])('reads %j as %s', (message, code) => {
  expect(classifyUpdateErrorMessage(message)).toBe(code)
})

// The rows fix the precedence. A signature code in the status beats the call's own 'x', a bare
// 'start_failed' gives way to the trimmed status code, and a message that fits nothing gives way
// to the status message.
it.each([
  [
    { code: 'x', status: { errorCode: 'ERR_UPDATER_INVALID_SIGNATURE', errorMessage: null } },
    'invalid_signature',
  ],
  [{ code: 'start_failed', status: { errorCode: ' ECODE ', errorMessage: null } }, 'ECODE'],
  [{ message: 'too many redirects', status: null }, 'too_many_redirects'],
  [
    { message: 'who knows', status: { errorCode: null, errorMessage: 'size mismatch' } },
    'download_size_mismatch',
  ],
  [{ status: null }, 'start_failed'],
])('takes the plainest word for a failure: %j', (failure, reason) => {
  expect(classifyShellUpdateFailure(failure)).toBe(reason)
})
