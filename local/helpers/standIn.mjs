#!/usr/bin/env node
/**
 * Stands in for the native programs of macOS and Windows on a machine that only plays these systems.
 * Each of their names in `programs/` leads here. What a program does is a list of steps (see `steps.mjs`);
 * `ROVUZE_HELPER_LISTS` names a JSON file with other lists, each under "program command".
 */
import { readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { lists } from './lists.mjs'
import { play } from './steps.mjs'

const program = basename(process.argv[1])
const [command = '', ...rest] = process.argv.slice(2)
const option = (name) => rest[rest.indexOf(`--${name}`) + 1]

const { ROVUZE_HELPER_LISTS: file } = process.env
const chosen = file ? JSON.parse(readFileSync(file, 'utf8')) : {}
const key = `${program} ${command}`
// A program without commands has its list under its name alone.
const steps = chosen[key] ?? lists[key]?.(option) ?? lists[program]?.(rest)
await play(steps ?? [{ error: `Unknown command: ${key}`, exit: 2 }])
