/**
 * Labels the links of the about section in the settings.
 */
export default {
  news: 'What’s New',
  resources: 'Resources',
  website: 'Official Website',
}
