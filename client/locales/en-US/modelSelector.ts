/**
 * Names the selectable models and rates each one for accuracy and speed. The scores are part of
 * the description text, out of 20, so they are read as words and not as numbers: v11d has the
 * highest accuracy, 17, and the lowest speed, 6, while v10 is the reverse with 13 and 17.
 */
export default {
  notRated: 'Not rated',
  popupTitle: 'Selecting model',
  accuracy: 'Accuracy',
  speed: 'Speed',
  models: {
    v11: {
      description: 'accuracy 16/20, speed 16/20',
      name: 'Dorvin 2.5',
    },
    v11b2: {
      description: 'accuracy 15/20, speed 15/20',
      name: 'Quessa 2.5',
    },
    v11b: {
      description: 'accuracy 16/20, speed 13/20',
      name: 'Ombrel 2.0',
    },
    v11g: {
      description: 'accuracy 15/20, speed 14/20',
      name: 'Sulvane 2.0',
    },
    v11d: {
      description: 'accuracy 17/20, speed 6/20',
      name: 'Pellam 2.0',
    },
    v10: {
      description: 'accuracy 13/20, speed 17/20',
      name: 'Talun 2.5',
    },
  },
  ai: 'AI',
}
