/**
 * Form texts for creating an organization. The limits of 2 and 50 characters and the permitted
 * punctuation are written into the messages, with no placeholders, so they must change along with
 * the check they describe. tip3 takes its {link} from outside, and tip3Link supplies the wording
 * for it.
 */
export default {
  captchaFailed: 'Verification failed. Please try again.',
  formTitle: 'Create Organization',
  nameLabel: 'Name',
  namePlaceholder: 'My First Organization',
  nameRequired: 'Please enter organization name',
  nameTooShort: 'Organization name must be at least 2 characters',
  nameTooLong: 'Organization name cannot exceed 50 characters',
  nameInvalidFormat:
    'Organization name can only contain letters, numbers, spaces, and common punctuation (-_. &())',
  tip3: 'For more information, please check the {link}.',
  tip3Link: 'documentation',
  createSuccess: 'Organization created successfully',
  createFailed: 'Failed to create organization',
  captchaUnavailable: 'Verification is currently unavailable. Please try again later.',
}
