/**
 * Asks for consent before audio and text are sent off for processing. The description and
 * dataTypes both list what is sent, so a change in that data touches the two together. The
 * providers text refers readers to Security & Compliance by the wording of trustCenter, which ties
 * those two labels to each other.
 */
export default {
  title: 'AI data sharing',
  description:
    'To provide real-time transcription, translation, voice playback, and AI assistant features, Vavuze ZI sends the audio you choose, recognized text, translations, and AI assistant context/keywords to Vavuze ZI servers.',
  dataTypes:
    'This may include speech audio, transcript text, translated text, selected language pair, model settings, and optional AI assistant keywords or context.',
  providers:
    'Depending on the selected feature and model, this data may be processed by Vavuze ZI and the third-party AI/cloud providers we use for transcription, translation, voice playback, and AI assistant features. See Security & Compliance for current providers and purposes. Data is used only to provide the service you request and is not used to train AI models.',
  learnMore: 'Learn more in the Privacy Policy',
  trustCenter: 'Security & Compliance',
  agreeAndStart: 'Agree',
}
