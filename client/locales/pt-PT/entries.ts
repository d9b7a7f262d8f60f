/** The few texts of later areas that the first screen shows: their entries, and notices of a task. */
export default {
  audioSource: {
    nativeRouteNotReady:
      'O dispositivo de áudio não está pronto. Verifique a ligação dos auscultadores e desligue e volte a ligar o microfone.',
    nativeRouteSelectionFailed:
      'Não foi possível mudar para o dispositivo de áudio escolhido. Desligue e volte a ligar o microfone e escolha novamente o dispositivo.',
    nativeCaptureFailed:
      'Não foi possível iniciar o microfone. Se houver uma chamada ou outra app a gravar, termine-a e volte a ligar o microfone.',
    title: 'Escolher fonte de áudio',
    internalAudioDisablesPlayback: 'Esta opção desativa a leitura em voz alta.',
    microphoneEnabled: 'Microfone ligado',
    systemAudioFailed: 'Não foi possível ligar ou desligar o áudio do computador',
    microphoneFailed: 'Não foi possível ligar ou desligar o microfone',
    phoneMicrophone: 'Microfone',
    defaultSpeaker: 'Altifalante predefinido',
    unknownDevice: 'Dispositivo desconhecido',
    systemAudioPermissionDenied:
      'Sem acesso ao áudio do computador. Permita a partilha de áudio ou do ecrã, ou ative a permissão nas definições do navegador ou do sistema, e tente novamente.',
    systemAudioMacPermissionDenied:
      'Sem acesso ao áudio do computador. Nas Definições do Sistema, confirme que o microfone e «Apenas gravação de áudio do sistema» estão ativados.',
    systemAudioHelperMissing:
      'Falta nesta instalação o componente que capta o áudio do computador. Instale novamente a app.',
    systemAudioSourceNotFound: 'Nenhuma fonte de áudio do computador disponível',
    systemAudioBrowserNotSupported:
      'Esta funcionalidade não está disponível no seu navegador. Utilize a versão mais recente do Chrome.',
  },
  ttsConfig: {
    entryOn: 'Leitura em voz alta: ligada',
    entryOff: 'Leitura em voz alta: desligada',
  },
  voiceClone: {
    enableFailedToast: 'Não foi possível iniciar a clonagem de voz',
    errors: {
      noAudio: 'Não foi detetada uma voz válida. Verifique o microfone e grave novamente.',
      createFailed: 'Não foi possível clonar a voz. Grave novamente.',
    },
  },
  speechShare: {
    modeSelectionTitle: 'Escolher modo',
    shortTranslation: 'Tradução',
    shortCall: 'Chamada',
    shortPresentation: 'Apresentação',
    modeTranslationTitle: 'Modo de tradução',
    modeTranslationDescription: 'Para reuniões online e presenciais. Ouve a conversa e traduz em tempo real.',
    modePresentationTitle: 'Modo de apresentação',
    modePresentationDescription:
      'O anfitrião fala e a tradução surge num ou mais idiomas. Cada pessoa lê e ouve no seu próprio dispositivo.',
    releaseDisabled: 'O modo de apresentação não está disponível nesta versão',
    shareUnavailableHover: 'Para partilhar, inicie primeiro uma apresentação',
    joinRoomTitle: 'Entrar numa apresentação',
    modeLockedTip: 'As definições do modo de apresentação só podem ser alteradas antes de começar',
    modeSwitchLockedTip: 'Há uma tradução em curso. Termine-a antes de mudar de modo.',
    translationModeTitle: 'Tipo de tradução',
    modeOneWay: 'Um sentido',
    modeTwoWay: 'Dois sentidos',
    modeMultilingual: 'Multilingue',
    languageCounter: 'Idiomas ({count}/{max}):',
    targetLanguageLimitExceeded: 'Máximo de idiomas de destino: {max}',
    consumptionMultiplierLabel: 'Multiplicador de consumo:',
    targetRequired: 'Escolha pelo menos um idioma de destino',
    multiTargetMinRequired: 'Mínimo de idiomas no modo multilingue: {min}',
    targetCannotBeSource: 'O idioma de origem não pode ser o destino principal',
    shareLink: 'Partilhar link',
    viewerWaitingText: 'A tradução aparece aqui assim que o anfitrião começar a falar.',
    hostOpenElsewhere: 'A apresentação está agora aberta noutra janela.',
    hostSuspendTimeoutEnded:
      'A pausa foi demasiado longa. A apresentação foi encerrada automaticamente e a tradução terminou.',
  },
  callLink: {
    joinTitle: 'Entrar numa chamada',
    joinLockedTip: 'Termine a tradução ou a chamada em curso antes de entrar numa chamada',
    modeTitle: 'Modo de chamada',
    modeDescription: 'Uma chamada a dois com tradução. Cada pessoa fala e ouve o seu próprio idioma.',
    modeLockedTip: 'Há uma chamada em curso. De momento, não é possível mudar de modo.',
  },
  aiAssistant: {
    settings: 'Definições do assistente de IA',
  },
  auth: {
    signedOutElsewhere: 'Terminou a sessão noutra janela. Por isso, a tradução aqui também terminou.',
    login: 'Iniciar sessão',
    pleaseLoginFirst: 'Inicie sessão primeiro',
  },
  usage: {
    usage: 'Utilização',
  },
}
