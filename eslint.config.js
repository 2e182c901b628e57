import { dirname, relative, resolve, sep } from 'node:path'
import { defineConfigWithVueTs, vueTsConfigs } from '@vue/eslint-config-typescript'
import prettier from 'eslint-config-prettier'
import sorting from 'eslint-plugin-simple-import-sort'
import vue from 'eslint-plugin-vue'

/** From the ground up. The rooms stand on all of them, side by side. */
const FLOORS = ['settings', 'look', 'platform', 'shell', 'common', 'trade']

/** Each floor uses what lies below it. Of another room a room uses `api.ts` alone, and no screen imports a screen. */
const layers = {
  create({ filename, report }) {
    const placeOf = (file) => relative(resolve('src'), file).split(sep)
    const [from, name] = placeOf(filename)
    const check = (node) => {
      if (!node.source?.value?.startsWith?.('.')) return
      const [to, ...inner] = placeOf(resolve(dirname(filename), node.source.value))
      const [here, there] = [FLOORS.indexOf(from), FLOORS.indexOf(to)]
      const say = (message) => report({ node, message })
      if (from !== to && there < 0 && (here >= 0 || inner.join() !== 'api'))
        say(`${from}/ may not use ${to}/${inner.join('/')}.`)
      else if (here >= 0 && there > here) say(`${from}/ lies below ${to}/ and may not use it.`)
      else if (there < 0 && inner.length === 1 && inner[0].endsWith('.vue') && name !== 'screens.ts')
        say('A screen is opened by its route.')
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

/** What a tap asks, and what it waits for with the indicator or as the latest of several. */
const LEFT = {
  selector:
    ':matches(CallExpression[callee.name="useTapAction"], CallExpression[callee.property.name="handleSubmit"]) :matches(AwaitExpression, AwaitExpression > CallExpression[callee.name=/^(latest|showLoadingWhile)$/]) > CallExpression[callee.name=/^(ask($|[A-Z])|showConfirm$)/]',
  message: 'Who has left ends the tap here: `await screen.ifStillHere(ask…)`.',
}

/** Templates that put something behind a "/" or "=", and texts that are joined to a path. */
const PUT_TOGETHER = [
  ':not(TaggedTemplateExpression) > TemplateLiteral:has(> TemplateElement[tail=false][value.raw=/[/=]/])',
  'BinaryExpression[operator="+"]:matches([left.value=/[/=]/], [right.value=/[/=]/])',
  'CallExpression[callee.property.name=/^(get|list|post|put|upload|text)$/] > BinaryExpression:first-child',
].map((selector) => ({ selector, message: 'What is put into an address is encoded there: uri`…`.' }))

/** The addresses of the servers stand in `api.ts` alone, and in few files below the rooms. */
const asking = [
  {
    files: ['src/*/**'],
    ignores: ['src/{platform,shell}/**', '**/api.ts', '**/*.test.ts'],
    rules: {
      'no-restricted-globals': ['error', { name: 'fetch', message: "Requests are functions of a room's api.ts." }],
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '/shell/server$',
              importNames: ['server', 'aiServer', 'createClient'],
              message: "Requests are functions of a room's api.ts.",
            },
          ],
        },
      ],
    },
  },
  { files: ['src/*/**'], rules: { 'no-restricted-syntax': ['error', LEFT] } },
  {
    files: [
      'src/**/api.ts',
      'src/shell/{signed_in_user,session,launch,remote_config}.ts',
      'src/auction/bidding/{socket,live_bids}.ts',
    ],
    rules: { 'no-restricted-syntax': ['error', LEFT, ...PUT_TOGETHER] },
  },
]

export default defineConfigWithVueTs(
  { ignores: ['dist', 'android', 'ios', 'node_modules'] },
  vue.configs['flat/essential'],
  vueTsConfigs.recommended,
  prettier,
  {
    plugins: { sorting },
    rules: {
      'sorting/imports': ['error', { groups: [['^\\u0000', '^node:', '^@?\\w', '^\\.']] }],
      'vue/multi-word-component-names': 'off',
      'vue/no-v-html': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'no-console': ['error', { allow: ['warn', 'error'] }],
    },
  },
  { files: ['tools/**', 'sandbox/**'], rules: { 'no-console': 'off' } },
  ...asking,
  { files: ['src/*/**'], plugins: { house: { rules: { layers } } }, rules: { 'house/layers': 'error' } },
)
