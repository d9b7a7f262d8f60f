/**
 * Words an organization's help page, with its tutorial and its ways to reach support. The {email}
 * slot takes the address, so that the copy button shows what will be copied.
 */
export default {
  academyLesson: 'Enterprise setup: members, billing and shared keywords',
  copyEmail: 'Copy {email}',
  replyWithinTwoBusinessDays: 'We’ll reply within two business days.',
  pageTitle: 'Help & support',
  title: 'Support',
  orgTutorial: 'Organization tutorial',
  orgTutorialDesc: 'Learn how to manage members, billing and shared keywords',
  customerService: 'Customer Service',
  customerServiceDesc: 'Contact our support team for further assistance',
}
