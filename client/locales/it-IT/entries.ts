/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'Il dispositivo audio non è pronto. Controlla il collegamento delle cuffie, poi disattiva e riattiva il microfono.',
    nativeRouteSelectionFailed:
      'Impossibile passare al dispositivo audio scelto. Disattiva e riattiva il microfono, poi scegli di nuovo il dispositivo.',
    nativeCaptureFailed:
      'Impossibile avviare il microfono. Se è in corso una chiamata o un’altra app sta registrando, interrompila e riattiva il microfono.',
    title: 'Scegli la sorgente audio',
    internalAudioDisablesPlayback: 'Se attivi questa opzione, la lettura vocale si disattiva.',
    microphoneEnabled: 'Microfono attivato',
    systemAudioFailed: 'Impossibile usare l’audio del computer',
    microphoneFailed: 'Impossibile usare il microfono',
    phoneMicrophone: 'Microfono',
    defaultSpeaker: 'Altoparlante predefinito',
    unknownDevice: 'Dispositivo sconosciuto',
    systemAudioPermissionDenied:
      'Impossibile accedere all’audio del computer. Consenti la condivisione dell’audio o dello schermo, oppure attiva l’autorizzazione nelle impostazioni del browser o del sistema, poi riprova.',
    systemAudioMacPermissionDenied:
      'Impossibile accedere all’audio del computer. In Impostazioni di Sistema controlla che siano attive le autorizzazioni per il microfono e per la sola registrazione dell’audio di sistema.',
    systemAudioHelperMissing:
      'In questa installazione manca il componente per l’audio del computer. Installa di nuovo l’app.',
    systemAudioSourceNotFound: 'Nessuna sorgente disponibile per l’audio del computer',
    systemAudioBrowserNotSupported:
      'Il tuo browser non supporta questa funzione. Usa l’ultima versione di Chrome.',
  },
  ttsConfig: {
    entryOn: 'Lettura vocale: attiva',
    entryOff: 'Lettura vocale: non attiva',
  },
  voiceClone: {
    enableFailedToast: 'Impossibile avviare la clonazione vocale.',
    errors: {
      noAudio: 'Nessuna voce rilevata. Controlla il microfono e registra di nuovo.',
      createFailed: 'Clonazione vocale non riuscita. Registra di nuovo e riprova.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Scegli la modalità',
    shortTranslation: 'Traduzione',
    shortCall: 'Chiamata',
    shortPresentation: 'Presentazione',
    modeTranslationTitle: 'Modalità traduzione',
    modeTranslationDescription:
      'Per riunioni online e in presenza. Ascolta la conversazione e la traduce in tempo reale.',
    modePresentationTitle: 'Modalità presentazione',
    modePresentationDescription:
      'L’organizzatore parla e la traduzione arriva in una o più lingue. Il pubblico la legge e la ascolta sui propri dispositivi.',
    releaseDisabled: 'La modalità presentazione non è disponibile in questa versione.',
    shareUnavailableHover: 'Per condividere, avvia prima una sessione in modalità presentazione.',
    joinRoomTitle: 'Partecipa a una presentazione',
    modeLockedTip:
      'Le impostazioni della modalità presentazione si cambiano solo prima di avviare la sessione.',
    modeSwitchLockedTip: 'La sessione è in corso. Terminala prima di cambiare modalità.',
    translationModeTitle: 'Tipo di traduzione',
    modeOneWay: 'Unidirezionale',
    modeTwoWay: 'Bidirezionale',
    modeMultilingual: 'Multilingue',
    languageCounter: 'Lingue ({count}/{max}):',
    targetLanguageLimitExceeded: 'Numero massimo di lingue di destinazione: {max}.',
    consumptionMultiplierLabel: 'Moltiplicatore di consumo:',
    targetRequired: 'Scegli almeno una lingua di destinazione.',
    multiTargetMinRequired: 'Numero minimo di lingue per la traduzione multilingue: {min}.',
    targetCannotBeSource: 'La lingua di origine non può essere anche la lingua di destinazione principale.',
    shareLink: 'Condividi link',
    viewerWaitingText: 'La traduzione compare qui non appena l’organizzatore parla.',
    hostOpenElsewhere: 'La presentazione è ora aperta in un’altra finestra.',
    hostSuspendTimeoutEnded:
      'La pausa è durata troppo. La presentazione è stata chiusa automaticamente e la sessione è terminata.',
  },
  callLink: {
    joinTitle: 'Partecipa a una chiamata',
    joinLockedTip: 'Per partecipare, termina prima la sessione o la chiamata in corso.',
    modeTitle: 'Modalità chiamata',
    modeDescription: 'Una chiamata a due con traduzione. Ognuno parla e ascolta nella propria lingua.',
    modeLockedTip: 'C’è una chiamata in corso. Ora non puoi cambiare modalità.',
  },
  aiAssistant: {
    settings: 'Impostazioni dell’assistente IA',
  },
  auth: {
    signedOutElsewhere:
      'L’uscita dall’account in un’altra finestra ha terminato anche la sessione in corso qui.',
    login: 'Accedi',
    pleaseLoginFirst: 'Prima devi accedere',
  },
  usage: {
    usage: 'Utilizzo',
  },
}
