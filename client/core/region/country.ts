/** The device's country, which a sign-in tells the service. */
import { getDeviceRegion } from './region'

const countryCode = (text: string | undefined): string => {
  const code = text?.trim().toUpperCase() ?? ''
  return /^[A-Z]{2}$/.test(code) ? code : ''
}

function countryOfLanguage(language: string): string {
  const tag = language.replaceAll('_', '-').trim()
  try {
    return countryCode(new Intl.Locale(tag).region)
  } catch {
    // Not a well-formed tag, yet a country may still stand in it before any private part.
    const subtags = tag.split('-').slice(1)
    const end = subtags.findIndex((subtag) => subtag.length === 1)
    return (
      subtags
        .slice(0, end < 0 ? undefined : end)
        .map(countryCode)
        .find(Boolean) ?? ''
    )
  }
}

/** Two letters in upper case, or empty when neither the phone nor the browser tells a country. */
export function getDeviceCountry(): string {
  const languages = navigator.languages?.length ? navigator.languages : [navigator.language ?? '']
  return countryCode(getDeviceRegion()) || (languages.map(countryOfLanguage).find(Boolean) ?? '')
}
