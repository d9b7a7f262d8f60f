/*
 * Replaces the English text of a refusal with its translation. The English sentence itself is the
 * key of the table, so whoever words a refusal must use exactly the same text: a reworded one
 * stays in English, without any error. Under each sentence the translations stand by full language
 * tag.
 */
import type { Answer } from './http'

/** Refusals that people meet in ordinary use, in the languages of the interface. All others are in English. */
const TRANSLATIONS: Record<string, Record<string, string>> = {
  'The verification code is wrong or has expired': {
    'de-DE': 'Der Bestätigungscode ist falsch oder abgelaufen',
    'es-ES': 'El código de verificación es incorrecto o ha caducado',
    'fr-FR': 'Le code de vérification est incorrect ou a expiré',
    'it-IT': 'Il codice di verifica è errato o scaduto',
    'ja-JP': '確認コードが間違っているか、有効期限が切れています',
    'ko-KR': '인증 코드가 잘못되었거나 만료되었습니다',
    'pt-PT': 'O código de verificação está errado ou expirou',
    'ru-RU': 'Код подтверждения неверен или устарел',
    'zh-CN': '验证码错误或已过期',
    'zh-TW': '驗證碼錯誤或已過期',
  },
  'You have no permission to do this': {
    'de-DE': 'Dazu fehlt Ihnen die Berechtigung',
    'es-ES': 'No tienes permiso para hacer esto',
    'fr-FR': 'Vous n’avez pas l’autorisation de faire cela',
    'it-IT': 'Non hai l’autorizzazione per farlo',
    'ja-JP': 'この操作を行う権限がありません',
    'ko-KR': '이 작업을 수행할 권한이 없습니다',
    'pt-PT': 'Não tem permissão para fazer isto',
    'ru-RU': 'У вас нет прав на это действие',
    'zh-CN': '你没有执行此操作的权限',
    'zh-TW': '你沒有執行此操作的權限',
  },
  'Some of these people cannot be invited': {
    'de-DE': 'Einige dieser Personen können nicht eingeladen werden',
    'es-ES': 'No se puede invitar a algunas de estas personas',
    'fr-FR': 'Certaines de ces personnes ne peuvent pas être invitées',
    'it-IT': 'Alcune di queste persone non possono essere invitate',
    'ja-JP': '招待できない人が含まれています',
    'ko-KR': '초대할 수 없는 사람이 있습니다',
    'pt-PT': 'Não é possível convidar algumas destas pessoas',
    'ru-RU': 'Некоторых из этих людей нельзя пригласить',
    'zh-CN': '部分人员无法邀请',
    'zh-TW': '部分人員無法邀請',
  },
}

/** Words a refusal in the language that the client asks for. */
export function translateRefusal(answer: Answer, language = ''): Answer {
  // The presence of `code` alone marks a refusal; any other answer goes back as the same object.
  if (!('code' in answer)) return answer
  // Both lookups need an exact match: `de-DE` finds the German text, while `de` or `de-AT` keeps
  // the English one. The spread makes a copy, so the answer passed in keeps its own wording.
  return { ...answer, msg: TRANSLATIONS[answer.msg]?.[language] ?? answer.msg }
}
