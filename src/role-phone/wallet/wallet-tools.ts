import { inputSchema, type LocalTool, NO_INPUT } from '#src/agent/tools/local-tool-rules'
import { numberOf, textOf } from '#src/runtime/basics/value-rules'
import type { Runtime } from '#src/runtime/runtime'
import { balanceOf, yuanText } from './wallet-rules'

/** Without the tools a role only says that it has sent something. "八块钱" is no more than a price. */
const MONEY_WORDS =
  /(?:^|[^块])钱|[红大]包|转(?![身头眼向过念而])|[费垫付穷]|欠[我你]|退[我给钱回吗]|打赏|奖励|现金|到账[没吗]|利是|\bbucks|money|借(?!给)|收款|还没收|[领收](?:钱|下|了?[吗没])|余额|支付宝|零[花用]|工资卡|v\s*我|[请养]我|你请|买单|给我[买出充]|[给发打还].{0,2}(?:\d\d|.[百千块]|[二三四五六七八九]十(?![分秒天多几个]))|(?:^|[^资])多少|不够|够[不花用吗]|\bAA\b|\d块|还我|[发打转]过来|1314|报.?销|[救接]济|赞助|520/i

const amountOf = (description: string, more: object) => ({ type: 'number', description, ...more })

export const createWalletTools = (rt: Runtime): LocalTool[] => [
  {
    name: 'set_wallet_balance',
    title: '设置自己的支付宝余额',
    description: '修改你手机里支付宝显示的余额。用户说起你的余额、零花钱，或者让你设成某个数时用。',
    inputSchema: inputSchema({ amount: amountOf('新的余额，单位元，不能小于 0', { minimum: 0 }) }, ['amount']),
    needs: ['amount'],
    inTurn: MONEY_WORDS,
    async run(input, { roleId }) {
      const amount = numberOf(input.amount, Number.NaN)
      if (Number.isNaN(amount)) throw new Error('金额要写成数字，例如 1200')
      const balance = await rt.wallet.setCharacterWalletBalance(roleId, amount)
      return { ok: true, balance, message: `支付宝余额已设为 ${yuanText(balance)}` }
    },
  },
  {
    name: 'view_user_alipay_balance',
    title: '查看用户的支付宝余额',
    description:
      '查看用户在「我的支付宝」里给自己设的余额。TA 问自己还有多少钱、钱够不够，或者聊到你们两个人的钱包时用，也可以自己主动看。',
    ability:
      '你和 TA 各有一个钱包：TA 给你看的余额和你自己的余额都用 view_user_alipay_balance 看；你自己的不合人设，就用 set_wallet_balance 设。给 TA 钱必须调用 transfer_to_user。转账不会自己到账，由 TA 领取或退回；TA 转来、还没处理的钱，必须用 respond_to_transfer 收下或退回，绝不能只在嘴上说。',
    inputSchema: NO_INPUT,
    inTurn: MONEY_WORDS,
    async run(_input, { roleId }) {
      const balance = balanceOf(rt.records.settings().userWalletBalance)
      const own = balanceOf(rt.roles.findRole(roleId)?.character.walletBalance)
      return { ok: true, balance, message: `用户的支付宝余额是 ${yuanText(balance)}，你自己的是 ${yuanText(own)}` }
    },
  },
  {
    name: 'transfer_to_user',
    title: '给用户转账',
    description:
      '从你自己的钱包余额里转一笔钱给用户，聊天里会出现一张微信样式的转账卡片。钱立刻从你的余额里扣掉，TA 之后可以领取或退回。一条回复只送得到一笔，要给几笔就合成一笔转。只有调用成功以后，才能说已经转了。',
    inputSchema: inputSchema(
      {
        amount: amountOf('转账金额，单位元，必须大于 0', { minimum: 0.01 }),
        note: { type: 'string', description: '转账备注' },
      },
      ['amount'],
    ),
    inTurn: MONEY_WORDS,
    run: ({ amount, note }, { roleId }) => rt.wallet.createRoleTransfer(roleId, { amount, note }),
  },
  {
    name: 'respond_to_transfer',
    title: '领取或退回用户转账',
    description:
      '用户刚给你转来一笔还没处理的钱时，按你的人设和你们现在的关系，决定收下还是退回，再自然地回应。receive 会把钱真正收进你的钱包，return 把钱退给用户。不调用它就说自己收了或退了，是不允许的。每笔转账只能处理一次。',
    inputSchema: inputSchema(
      {
        action: { type: 'string', enum: ['receive', 'return'], description: 'receive 收下，return 退回' },
        transferId: { type: 'string', description: '哪一笔转账；不填就是最近一笔待处理的' },
      },
      ['action'],
    ),
    // Whoever sends money may write no word about it, and talk of lunch next.
    inTurn: () => true,
    // The card may stand in another version of the chat.
    offered: ({ roleId }) =>
      rt.wallet.hasPendingTransferToCharacter(roleId) && rt.wallet.findPendingTransferToCharacter(roleId) !== null,
    async run(input, { roleId }) {
      const pending = rt.wallet.findPendingTransferToCharacter(roleId, textOf(input.transferId))
      if (!pending) throw new Error('当前聊天里没有需要你处理的待领取转账')
      const action = (textOf(input.action) || 'receive') as 'receive' | 'return'
      const { id, status, amount } = await rt.wallet.settleWalletTransfer(pending.id, action, 'character')
      const returned = status === 'returned'
      const message = returned
        ? `已把 ${yuanText(amount)} 原路退回用户`
        : `已领取 ${yuanText(amount)}，款项已进入你的支付宝`
      return { ok: true, transferId: id, action: returned ? 'return' : 'receive', amount, message }
    },
  },
]
