import { expect, test } from 'vitest'
import type { RoleProfile, Settings } from '../types'
import { fillUserName, userNameFor } from './user-name-rules'

const nameFor = (user: string, mirror: string, own: string) =>
  userNameFor(
    { userProfile: { name: user }, character: { userName: mirror } } as Settings,
    { character: { userName: own } } as RoleProfile,
  )

test('the user is called by the first name that is no placeholder', () => {
  expect(nameFor(' 小满 ', 'x', 'y')).toBe('小满')
  expect(nameFor('【 用户名称 】', 'User_Name', '阿满')).toBe('阿满')
  expect(nameFor('[user]', '用户名', ' ')).toBe('你')
  expect(nameFor('username2', '', '')).toBe('username2')
})

test('marked placeholders give way to the name, whatever it contains', () => {
  expect(fillUserName('{{ userName }}，[USER]早，用户名称', '$&小满')).toBe('$&小满，$&小满早，用户名称')
  expect(fillUserName('［用户名字］在吗', ' ')).toBe('你在吗')
})
