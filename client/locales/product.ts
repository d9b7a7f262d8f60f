import { productNameIn } from '@shared/productName'
import { getCurrentLocale } from './current'

/** The product's name in the language of the interface. Texts have it where they say {product}. */
export const productName = (): string => productNameIn(getCurrentLocale())
