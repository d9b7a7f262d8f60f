/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'El dispositivo de audio no está listo. Comprueba la conexión de los auriculares, desactiva el micrófono y vuelve a activarlo.',
    nativeRouteSelectionFailed:
      'No se ha podido cambiar al dispositivo de audio elegido. Desactiva el micrófono, vuelve a activarlo y elige de nuevo el dispositivo.',
    nativeCaptureFailed:
      'No se ha podido iniciar el micrófono. Si lo está usando una llamada u otra app, ciérrala y vuelve a activarlo.',
    title: 'Elegir fuente de audio',
    internalAudioDisablesPlayback: 'Si marcas esta opción, se desactivará la lectura en voz alta.',
    microphoneEnabled: 'Micrófono activado',
    systemAudioFailed: 'No se ha podido activar o desactivar el audio del ordenador',
    microphoneFailed: 'No se ha podido activar o desactivar el micrófono',
    phoneMicrophone: 'Micrófono',
    defaultSpeaker: 'Altavoz predeterminado',
    unknownDevice: 'Dispositivo desconocido',
    systemAudioPermissionDenied:
      'No se puede acceder al audio del ordenador. Permite compartir el audio o la pantalla, o activa el permiso en los ajustes del navegador o del sistema, e inténtalo de nuevo.',
    systemAudioMacPermissionDenied:
      'No se puede acceder al audio del ordenador. Comprueba en Ajustes del Sistema que estén activados los permisos de micrófono y de grabación solo del audio del sistema.',
    systemAudioHelperMissing:
      'A esta instalación le falta el componente para el audio del ordenador. Vuelve a instalar la app.',
    systemAudioSourceNotFound: 'No se ha encontrado ninguna fuente de audio del ordenador',
    systemAudioBrowserNotSupported: 'Tu navegador no admite esta función. Usa la última versión de Chrome.',
  },
  ttsConfig: {
    entryOn: 'Lectura en voz alta: activada',
    entryOff: 'Lectura en voz alta: desactivada',
  },
  voiceClone: {
    enableFailedToast: 'No se ha podido activar la clonación de voz',
    errors: {
      noAudio: 'No se ha detectado ninguna voz. Comprueba el micrófono y graba de nuevo.',
      createFailed: 'No se ha podido clonar la voz. Vuelve a grabarla e inténtalo otra vez.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Elegir modo',
    shortTranslation: 'Traducción',
    shortCall: 'Llamada',
    shortPresentation: 'Presentación',
    modeTranslationTitle: 'Modo traducción',
    modeTranslationDescription:
      'Para reuniones en línea y presenciales. Escucha la conversación y la traduce en tiempo real.',
    modePresentationTitle: 'Modo presentación',
    modePresentationDescription:
      'El anfitrión habla y se le traduce a uno o varios idiomas. El público lee y oye la traducción en sus propios dispositivos.',
    releaseDisabled: 'El modo presentación no está disponible en esta versión',
    shareUnavailableHover: 'Para compartir, inicia antes una traducción en modo presentación',
    joinRoomTitle: 'Unirse a una presentación',
    modeLockedTip: 'Los ajustes del modo presentación solo se pueden cambiar antes de empezar',
    modeSwitchLockedTip: 'Hay una traducción en curso. Finalízala antes de cambiar de modo.',
    translationModeTitle: 'Modo de traducción',
    modeOneWay: 'Un sentido',
    modeTwoWay: 'Dos sentidos',
    modeMultilingual: 'Multilingüe',
    languageCounter: 'Idiomas ({count}/{max}):',
    targetLanguageLimitExceeded: 'Máximo de idiomas de destino: {max}',
    consumptionMultiplierLabel: 'Multiplicador de consumo:',
    targetRequired: 'Elige al menos un idioma de destino',
    multiTargetMinRequired: 'Elige al menos {min} idiomas para el modo multilingüe',
    targetCannotBeSource: 'El idioma de origen no puede ser también el de destino principal',
    shareLink: 'Compartir enlace',
    viewerWaitingText: 'La traducción aparecerá aquí en cuanto hable el anfitrión.',
    hostOpenElsewhere: 'La presentación está abierta ahora en otra ventana.',
    hostSuspendTimeoutEnded:
      'La pausa ha durado demasiado. La presentación se ha cerrado automáticamente y la traducción ha finalizado.',
  },
  callLink: {
    joinTitle: 'Unirse a una llamada',
    joinLockedTip: 'Antes de unirte a una llamada, finaliza la traducción o la llamada en curso',
    modeTitle: 'Modo llamada',
    modeDescription: 'Una llamada traducida entre dos personas. Cada una habla y oye su propio idioma.',
    modeLockedTip: 'Hay una llamada en curso. Ahora no puedes cambiar de modo.',
  },
  aiAssistant: {
    settings: 'Ajustes del asistente de IA',
  },
  auth: {
    signedOutElsewhere: 'Has cerrado sesión en otra ventana. Por eso ha finalizado la traducción aquí.',
    login: 'Iniciar sesión',
    pleaseLoginFirst: 'Primero inicia sesión',
  },
  usage: {
    usage: 'Uso',
  },
}
