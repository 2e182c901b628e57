import { defineConfigWithVueTs, vueTsConfigs } from '@vue/eslint-config-typescript'
import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'

// Screens may not reach into each other, and what lies below may not know what stands on it.
const forbid = (files, ...regex) => ({
  files,
  rules: { 'no-restricted-imports': ['error', { patterns: regex.map((r) => ({ regex: r })) }] },
})
const rooms =
  '(account|assistant|mall|enquiry|order|personal|wallet|certification|shop|listing|aftersales|prospecting|auction|legal)'

export default defineConfigWithVueTs(
  { ignores: ['dist', 'android', 'ios', 'node_modules'] },
  vue.configs['flat/essential'],
  vueTsConfigs.recommended,
  prettier,
  {
    rules: {
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  { files: ['tools/**', 'sandbox/**'], rules: { 'no-console': 'off' } },
  forbid(['src/platform/**'], '/(shell|common)/', `/${rooms}/`),
  forbid(['src/shell/**'], '/common/', `\\.\\./${rooms}/`),
  forbid(['src/common/**'], `\\.\\./${rooms}/`, '/trade/'),
  forbid(['src/*/**'], `\\.\\./${rooms}/.*\\.vue$`),
)
