/*
 * Builds the root path of the current region, such as /cn.
 */
import { getCurrentRegion } from '@/core/region'

export const homePage = (): string => `/${getCurrentRegion()}`
