/** What `start` and `resume` tell the service. Fields keep the order in which the service lists them. */
import type { SentData } from '@shared/service/liveSocket'
import type { AiContextData, KeywordResumeMode, TaskId } from '../types'

/** What the launch resolution decided for this start or resume. */
export interface TaskLaunch {
  resolvedPublicModelCode: string
  translationMode: string
  launchToken?: string
}

/**
 * Most sources are functions so that each message reads the state of the moment it is built. The
 * callers of `createTaskMessages` can therefore make the messages once and use them for every
 * later start or resume.
 */
export interface MessageSources {
  taskId(): TaskId | null
  chineseScript(): string | null
  transLangList(): readonly string[]
  personalizationIntent(): boolean
  uiLanguage(): string
  /**
   * `start` asks with `refresh`, `resume` with the mode it was given, and `drainResume` with
   * `preserve`. Null means that there is no knowledge to send.
   */
  aiContextData(mode: KeywordResumeMode): AiContextData | null
  /** Names and versions of this client. */
  clientFields(): object
  clientInstanceId(): string
  audioPipeline(): string
  isDiarizationWanted(publicModelCode: string): boolean
  diagnosticContext(): object
  modeFields(): object
}

export function createTaskMessages(sources: MessageSources) {
  // The mode fields are spread last, so one of them replaces a field of the same name before it.
  // In `start` and `resume` this also holds for the whole message, because these fields close it.
  const runtimeFields = () => ({
    diagnosticContext: sources.diagnosticContext(),
    keywordAssistantSupported: true,
    ...sources.modeFields(),
  })

  const launchFields = (launch: TaskLaunch) => ({
    asrModel: launch.resolvedPublicModelCode,
    translationMode: launch.translationMode,
    launchToken: launch.launchToken,
  })

  const personalFields = (mode: KeywordResumeMode) => ({
    personalizationIntent: sources.personalizationIntent(),
    uiLanguage: sources.uiLanguage(),
    aiContextData: sources.aiContextData(mode),
  })

  return {
    // The language list is copied, so a message that has been built doesn't change when the
    // selection does. A missing script becomes undefined instead of null, while a missing task ID
    // stays null. The named fields after `clientFields` win over any of the same name in it.
    start: (launch: TaskLaunch) => ({
      chineseScript: sources.chineseScript() ?? undefined,
      transLangList: [...sources.transLangList()],
      taskId: sources.taskId(),
      vocabularyId: null,
      ...personalFields('refresh'),
      ...sources.clientFields(),
      clientInstanceId: sources.clientInstanceId(),
      sonioxAudioPipeline: sources.audioPipeline(),
      diarizationEnabled: sources.isDiarizationWanted(launch.resolvedPublicModelCode),
      ...launchFields(launch),
      ...runtimeFields(),
    }),
    // The mode goes out twice over: it shapes the knowledge in `personalFields` and is named in
    // `keywordResumeMode`, so the two can't disagree. A phone session leaves the pipeline
    // undefined, because this client's own audio pipeline says nothing about it.
    resume: (launch: TaskLaunch, mode: KeywordResumeMode, isPhoneSession = false) => ({
      transLangList: [...sources.transLangList()],
      taskId: sources.taskId(),
      clientInstanceId: sources.clientInstanceId(),
      sonioxAudioPipeline: isPhoneSession ? undefined : sources.audioPipeline(),
      ...personalFields(mode),
      keywordResumeMode: mode,
      ...launchFields(launch),
      ...runtimeFields(),
    }),
    /** After a drain the pipeline is not up for discussion. */
    drainResume: (launch: TaskLaunch) => ({
      transLangList: [...sources.transLangList()],
      taskId: sources.taskId(),
      clientInstanceId: sources.clientInstanceId(),
      ...launchFields(launch),
      ...runtimeFields(),
      keywordResumeMode: 'preserve' as const,
      ...personalFields('preserve'),
    }),
  } satisfies Record<string, (...given: never[]) => SentData<'start' | 'resume'>>
}

export type TaskMessages = ReturnType<typeof createTaskMessages>
