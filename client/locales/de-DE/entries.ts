/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'Das Audiogerät ist nicht bereit. Prüfen Sie die Verbindung Ihres Headsets und schalten Sie das Mikrofon aus und wieder ein.',
    nativeRouteSelectionFailed:
      'Der Wechsel zum gewählten Audiogerät ist fehlgeschlagen. Schalten Sie das Mikrofon aus und wieder ein und wählen Sie das Gerät dann erneut aus.',
    nativeCaptureFailed:
      'Das Mikrofon konnte nicht gestartet werden. Beenden Sie laufende Anrufe oder andere Aufnahme-Apps und schalten Sie das Mikrofon erneut ein.',
    title: 'Audioquelle auswählen',
    internalAudioDisablesPlayback: 'Damit wird die Sprachausgabe ausgeschaltet.',
    microphoneEnabled: 'Mikrofon eingeschaltet',
    systemAudioFailed: 'Computeraudio konnte nicht umgeschaltet werden',
    microphoneFailed: 'Das Mikrofon konnte nicht umgeschaltet werden',
    phoneMicrophone: 'Mikrofon',
    defaultSpeaker: 'Standardlautsprecher',
    unknownDevice: 'Unbekanntes Gerät',
    systemAudioPermissionDenied:
      'Kein Zugriff auf Computeraudio. Erlauben Sie die Audio- oder Bildschirmfreigabe oder erteilen Sie die Berechtigung in den Browser- oder Systemeinstellungen und versuchen Sie es erneut.',
    systemAudioMacPermissionDenied:
      'Kein Zugriff auf Computeraudio. Prüfen Sie in den Systemeinstellungen die Berechtigungen für „Nur Systemaudioaufnahme“ und das Mikrofon.',
    systemAudioHelperMissing:
      'Bei dieser Installation fehlt die Komponente für Computeraudio. Installieren Sie die App neu.',
    systemAudioSourceNotFound: 'Keine Quelle für Computeraudio gefunden',
    systemAudioBrowserNotSupported:
      'Ihr Browser unterstützt diese Funktion nicht. Verwenden Sie die neueste Version von Chrome.',
  },
  ttsConfig: {
    entryOn: 'Sprachausgabe: ein',
    entryOff: 'Sprachausgabe: aus',
  },
  voiceClone: {
    enableFailedToast: 'Der Stimmklon konnte nicht gestartet werden.',
    errors: {
      noAudio: 'Es wurde keine Stimme erkannt. Prüfen Sie Ihr Mikrofon und nehmen Sie noch einmal auf.',
      createFailed:
        'Der Stimmklon konnte nicht erstellt werden. Bitte nehmen Sie Ihre Stimme noch einmal auf.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Modus auswählen',
    shortTranslation: 'Übersetzung',
    shortCall: 'Anruf',
    shortPresentation: 'Präsentation',
    modeTranslationTitle: 'Übersetzungsmodus',
    modeTranslationDescription:
      'Für Meetings online und vor Ort. Hört dem Gespräch zu und übersetzt es in Echtzeit.',
    modePresentationTitle: 'Präsentationsmodus',
    modePresentationDescription:
      'Der Host spricht, übersetzt wird in eine oder mehrere Sprachen. Andere lesen und hören die Übersetzung auf dem eigenen Gerät.',
    releaseDisabled: 'Der Präsentationsmodus ist in dieser Version nicht verfügbar.',
    shareUnavailableHover: 'Zum Teilen zuerst eine Übersetzung im Präsentationsmodus starten.',
    joinRoomTitle: 'Präsentation beitreten',
    modeLockedTip: 'Der Präsentationsmodus lässt sich nur vor dem Start der Übersetzung einstellen.',
    modeSwitchLockedTip: 'Die Übersetzung läuft noch. Beenden Sie sie, bevor Sie den Modus wechseln.',
    translationModeTitle: 'Übersetzungsmodus',
    modeOneWay: 'Eine Richtung',
    modeTwoWay: 'Beidseitig',
    modeMultilingual: 'Mehrsprachig',
    languageCounter: 'Sprachen ({count}/{max}):',
    targetLanguageLimitExceeded: 'Wählen Sie höchstens {max} Zielsprachen aus.',
    consumptionMultiplierLabel: 'Verbrauchsfaktor:',
    targetRequired: 'Wählen Sie mindestens eine Zielsprache aus.',
    multiTargetMinRequired: 'Wählen Sie für „Mehrsprachig“ mindestens {min} Sprachen aus.',
    targetCannotBeSource: 'Die Quellsprache kann nicht die primäre Zielsprache sein.',
    shareLink: 'Link teilen',
    viewerWaitingText: 'Die Übersetzung erscheint hier, sobald der Host spricht.',
    hostOpenElsewhere: 'Die Präsentation ist jetzt in einem anderen Fenster geöffnet.',
    hostSuspendTimeoutEnded:
      'Die Pause war zu lang. Die Präsentation wurde automatisch geschlossen und die Übersetzung beendet.',
  },
  callLink: {
    joinTitle: 'Anruf beitreten',
    joinLockedTip:
      'Beenden Sie die laufende Übersetzung oder den laufenden Anruf, bevor Sie einem Anruf beitreten.',
    modeTitle: 'Anrufmodus',
    modeDescription: 'Ein übersetztes Gespräch zu zweit. Beide sprechen und hören die eigene Sprache.',
    modeLockedTip: 'Während eines Anrufs können Sie den Modus nicht wechseln.',
  },
  aiAssistant: {
    settings: 'Einstellungen des KI-Assistenten',
  },
  auth: {
    signedOutElsewhere:
      'Sie haben sich in einem anderen Fenster abgemeldet. Dadurch wurde die Übersetzung hier beendet.',
    login: 'Anmelden',
    pleaseLoginFirst: 'Bitte melden Sie sich zuerst an',
  },
  usage: {
    usage: 'Nutzung',
  },
}
