/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'Le périphérique audio n’est pas prêt. Vérifiez la connexion de votre casque, puis désactivez et réactivez le micro.',
    nativeRouteSelectionFailed:
      'Impossible de passer au périphérique audio choisi. Désactivez et réactivez le micro, puis choisissez-le de nouveau.',
    nativeCaptureFailed:
      'Impossible de démarrer le micro. Terminez tout appel ou enregistrement dans une autre application, puis réactivez le micro.',
    title: 'Choisir la source audio',
    internalAudioDisablesPlayback: 'Cette option désactive la lecture vocale.',
    microphoneEnabled: 'Micro activé',
    systemAudioFailed: 'Impossible d’activer ou de désactiver l’audio du système',
    microphoneFailed: 'Impossible d’activer ou de désactiver le micro',
    phoneMicrophone: 'Micro',
    defaultSpeaker: 'Haut-parleur par défaut',
    unknownDevice: 'Périphérique inconnu',
    systemAudioPermissionDenied:
      'Impossible d’accéder à l’audio de l’ordinateur. Autorisez le partage du son ou de l’écran, ou activez l’autorisation dans les réglages du navigateur ou du système, puis réessayez.',
    systemAudioMacPermissionDenied:
      'Impossible d’accéder à l’audio de l’ordinateur. Dans Réglages Système, vérifiez que le micro et « Enregistrement de l’audio du système uniquement » sont autorisés.',
    systemAudioHelperMissing:
      'Il manque à cette installation le composant qui capte l’audio de l’ordinateur. Réinstallez l’application.',
    systemAudioSourceNotFound: 'Aucune source d’audio du système disponible',
    systemAudioBrowserNotSupported:
      'Votre navigateur ne prend pas en charge cette fonction. Utilisez la dernière version de Chrome.',
  },
  ttsConfig: {
    entryOn: 'Lecture vocale : activée',
    entryOff: 'Lecture vocale : désactivée',
  },
  voiceClone: {
    enableFailedToast: 'Impossible d’activer le clonage vocal.',
    errors: {
      noAudio: 'Aucune voix détectée. Vérifiez votre micro et recommencez l’enregistrement.',
      createFailed: 'Le clonage vocal a échoué. Recommencez l’enregistrement.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Choix du mode',
    shortTranslation: 'Traduction',
    shortCall: 'Appel',
    shortPresentation: 'Présentation',
    modeTranslationTitle: 'Mode traduction',
    modeTranslationDescription:
      'Pour les réunions en ligne ou sur place. {product} écoute la conversation et la traduit en temps réel.',
    modePresentationTitle: 'Mode présentation',
    modePresentationDescription:
      'L’hôte parle, {product} traduit dans une ou plusieurs langues. Chacun lit et écoute la traduction sur son propre appareil.',
    releaseDisabled: 'Le mode présentation n’est pas disponible dans cette version.',
    shareUnavailableHover: 'Lancez une traduction en mode présentation avant de partager.',
    joinRoomTitle: 'Rejoindre une présentation',
    modeLockedTip: 'Les réglages du mode présentation ne se modifient qu’avant le début de la traduction.',
    modeSwitchLockedTip: 'Une traduction est en cours. Terminez-la avant de changer de mode.',
    translationModeTitle: 'Mode traduction',
    modeOneWay: 'Sens unique',
    modeTwoWay: 'Deux sens',
    modeMultilingual: 'Multilingue',
    languageCounter: 'Langues ({count}/{max}) :',
    targetLanguageLimitExceeded: 'Nombre maximal de langues cibles : {max}.',
    consumptionMultiplierLabel: 'Coefficient de consommation :',
    targetRequired: 'Choisissez au moins une langue cible.',
    multiTargetMinRequired: 'Choisissez au moins {min} langues pour le mode multilingue.',
    targetCannotBeSource: 'La langue parlée ne peut pas être aussi la langue cible.',
    shareLink: 'Partager le lien',
    viewerWaitingText: 'La traduction s’affichera ici dès que l’hôte parlera.',
    hostOpenElsewhere: 'La présentation est maintenant ouverte dans une autre fenêtre.',
    hostSuspendTimeoutEnded:
      'La pause a duré trop longtemps. Le partage de la présentation a été fermé et la traduction est terminée.',
  },
  callLink: {
    joinTitle: 'Rejoindre un appel',
    joinLockedTip: 'Terminez la traduction ou l’appel en cours avant de rejoindre un appel.',
    modeTitle: 'Mode appel',
    modeDescription: 'Un appel traduit à deux. Chacun parle et entend sa propre langue.',
    modeLockedTip: 'Un appel est en cours. Vous ne pouvez pas changer de mode pour le moment.',
  },
  aiAssistant: {
    settings: 'Réglages de l’assistant IA',
  },
  auth: {
    signedOutElsewhere: 'La déconnexion dans une autre fenêtre a mis fin à la traduction en cours ici.',
    login: 'Se connecter',
    pleaseLoginFirst: 'Connectez-vous d’abord',
  },
  usage: {
    usage: 'Utilisation',
  },
}
