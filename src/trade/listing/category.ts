import { computed } from 'vue'
import { oneTimeStorage } from '../../common/screen_storage'
import { useLoad } from '../../shell/load'
import { askCategories } from './api'

/**
 * A category of goods. Searches and listings refer to it by `val_catelog`, not by its id. A first-level category has
 * the parent id 0.
 */
export interface Category {
  id_catelog: number
  id_catelog_parent: number
  level: 1 | 2 | 3
  name_catelog: string
  val_catelog: string
}

/** Loads the names of all categories, keyed by category id. */
export function useCategoryNames() {
  const categories = useLoad(askCategories, { once: true, reportErrorTo: 'nobody' })
  return computed(
    () => new Map(categories.data?.map((category) => [String(category.id_catelog), category.name_catelog])),
  )
}

export interface CategoryGroup {
  category: Category
  subCategoryList: Category[]
}

/**
 * Groups second-level categories under their first-level parents, in the server's order. Drops the third level, and
 * categories that the server lists before their parent.
 */
export function groupCategories(categories: Category[]): CategoryGroup[] {
  const sections: CategoryGroup[] = []
  for (const category of categories) {
    if (Number(category.id_catelog_parent) === 0) sections.push({ category, subCategoryList: [] })
    else {
      const parent = sections.find(({ category: { id_catelog } }) => id_catelog === category.id_catelog_parent)
      parent?.subCategoryList.push(category)
    }
  }
  return sections
}

/**
 * The category that the user chose in the category picker, for the form that opened the picker. Each `cate_…` value
 * lists all levels, joined by ":". `id` is the visit id that the form passed to the picker; nothing reads it.
 */
export const chosenCategory = oneTimeStorage<{ cate_val: string; cate_id: string; cate_name: string; id?: string }>(
  'seek_category_linshi_data',
)
