/**
 * Reports how uploading or deleting a logo went. The accepted formats and the 2MB limit are
 * written into the texts, not filled in, so they have to change together with the check they
 * describe.
 */
export default {
  deleteConfirm: 'Are you sure you want to delete the logo?',
  invalidFormat: 'Invalid file format. Please upload PNG, JPG, GIF, or WEBP images.',
  fileTooLarge: 'File size exceeds 2MB limit.',
  uploadSuccess: 'Logo uploaded successfully.',
  uploadFailed: 'Failed to upload logo. Please try again.',
  uploadRateLimited: 'Upload rate limit exceeded. Please try again later.',
  deleteSuccess: 'Logo deleted successfully.',
  deleteFailed: 'Failed to delete logo.',
  invalidUrl: 'Invalid logo address.',
}
