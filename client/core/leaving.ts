/** Whether the page may be thrown away by a button of ours, such as Refresh in the desktop's title bar. */
import { onScopeDispose } from 'vue'

let isHandingOver = false

/** Gives a mail's address to the program that writes it. The page stays, though browsers ask as if it went. */
export function openMailProgram(address: string): void {
  isHandingOver = true
  window.location.assign(address)
  isHandingOver = false
}

/** For a listener of `beforeunload`: only another program opens. */
export const staysOnPage = (): boolean => isHandingOver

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
