/** Whether the page may be thrown away by a button of ours, such as Refresh in the desktop's title bar. */
import { onScopeDispose } from 'vue'

type Question = () => boolean | Promise<boolean>

const questions = new Set<Question>()

/** Until the scope ends, this has a say in it. */
export function askBeforeLeaving(question: Question): void {
  questions.add(question)
  onScopeDispose(() => questions.delete(question))
}

/** True when nothing would be lost, or the person has given it up. */
export async function mayLeavePage(): Promise<boolean> {
  for (const question of questions) if (!(await question())) return false
  return true
}
