import { computed } from 'vue'
import { oneTimeStorage } from '../../common/screen_storage'
import { useLoad } from '../../shell/load'
import { askCategories } from './api'

/** A category of goods. The first level has the parent 0; searches and listings name a category by its value. */
export interface Category {
  id_catelog: number
  id_catelog_parent: number
  level: 1 | 2 | 3
  name_catelog: string
  val_catelog: string
}

/** What each category is called, by its id. */
export function useCategoryNames() {
  const categories = useLoad(askCategories, { once: true, reportErrorTo: 'nobody' })
  return computed(() => new Map(categories.data?.map((one) => [String(one.id_catelog), one.name_catelog])))
}

export interface CategoryGroup {
  category: Category
  subCategoryList: Category[]
}

/** Two levels, in the server's order. What comes before its parent, or lies deeper, has no place in them. */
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

/** What the category picker leaves for the form that opened it. Each level is joined to the next by ":"; `id` is the form's. */
export const chosenCategory = oneTimeStorage<{ cate_val: string; cate_id: string; cate_name: string; id?: string }>(
  'seek_category_linshi_data',
)
