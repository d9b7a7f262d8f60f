import { shellServices } from './services'
import { startShell } from './start'

startShell({ services: shellServices })
