/**
 * Describes data protection to organizations, as a heading and four topics that each pair a title
 * with a description. The hint comes in two wordings, one of which speaks of the China region.
 * These are statements about how servers treat data, so a change in storage or training practice
 * makes them untrue until they are reworded.
 */
export default {
  trustTitle: 'Trust Center',
  trustHintCn: "How Vavuze ZI protects your organization's data in the China region",
  trustHintGlobal: "How Vavuze ZI protects your organization's data",
  dataTitle: 'Data protection and compliance',
  encryption: {
    title: 'Data encryption',
    description: 'Your data is encrypted on its way to our servers and while it is stored.',
  },
  audio: {
    title: 'Our servers don’t keep meeting recordings',
    description: 'Audio is processed in real time and is not kept on our servers after the meeting.',
  },
  training: {
    title: 'No AI training by default',
    description: 'Your meetings, keywords and context are not used to train AI models.',
  },
  network: {
    title: 'Communications and network security',
    description: 'All connections are encrypted and our services are monitored around the clock.',
  },
}
