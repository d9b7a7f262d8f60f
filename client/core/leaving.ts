/** For a press of our own that throws the page away. What a browser's window does itself, it asks about itself. */
import { onScopeDispose } from 'vue'

type Question = () => boolean | Promise<boolean>

const questions = new Set<Question>()

/** Until the scope ends, this decides with the others whether the page may go. */
export function askBeforeLeaving(question: Question): void {
  questions.add(question)
  onScopeDispose(() => questions.delete(question))
}

/** True when nothing would be lost, or the person has given it up. */
export async function mayLeavePage(): Promise<boolean> {
  for (const question of questions) if (!(await question())) return false
  return true
}
