/**
 * Guides an organization through five first steps and counts how many are done: with 2 and 5 the
 * progress text reads "2/5 steps completed". Each task has a title, a description and the label of
 * its action. Four also carry a hint, worded for the place where the step is carried out;
 * switchWorkspace has none, and its action merely acknowledges the text, so code that reads hints
 * must allow for a task without one. syncUnavailable is for progress that can't be had, which is
 * different from zero steps completed.
 */
export default {
  title: 'Getting Started',
  hideSidebar: 'Hide from sidebar. Continue in Help & support.',
  progress: '{done}/{total} steps completed',
  completed: 'Completed',
  syncUnavailable: 'Progress is temporarily unavailable',
  tasks: {
    switchWorkspace: {
      title: 'Switch workspaces',
      description:
        'Your personal space and each organization keep their own members, records and usage. Switch between them from your profile.',
      action: 'Got it',
    },
    setupKnowledgeBase: {
      title: 'Set up the knowledge base',
      description: "Add the keywords and context that every member's translations should know.",
      action: 'Open knowledge base',
      hint: "Add your organization's keywords and context here. They apply to every member's translations.",
    },
    firstTask: {
      title: 'Finish a workspace task',
      description:
        'Start a translation in this workspace and end it to create your first shared usage record.',
      action: 'Open workspace',
      hint: 'Choose your languages, then start and finish a translation in this workspace.',
    },
    viewUsage: {
      title: 'View usage and costs',
      description: 'See how many hours your members have used and what they cost.',
      action: 'View usage',
      hint: 'Switch between the usage and cost views of your organization here.',
    },
    inviteAndSubscribe: {
      title: 'Activate a member seat',
      description: 'Invite a member and activate a seat, so that your team can translate together.',
      action: 'Go to members',
      hint: 'Invite your members here, then activate a seat for them.',
    },
  },
}
