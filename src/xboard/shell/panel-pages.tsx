/** The pages that the nodes and mine tabs open with `pushXbPage`. Each is loaded on demand. */

export const panelPages = {
  // Every entry, once it has its arguments, is a function that resolves to an element. The import
  // runs inside that function, so a page's code is fetched at the first call, and later calls
  // reuse the loaded module.
  plans: () => import('../pages/plans/PlanListPage.tsx').then(({ PlanListPage }) => <PlanListPage />),
  // The plan is bound first and the loader is returned, so calling `renewal(id)` downloads nothing
  // yet.
  renewal: (planId: bigint) => async () => {
    const { PlanRenewLoader } = await import('../pages/plans/PlanRenewLoader.tsx');
    return <PlanRenewLoader planId={planId} />;
  },
  // `planName` may be null and is handed on as it is, so the page has to cope with a missing name.
  trafficReset: (planId: bigint, planName: string | null) => async () => {
    const { ResetTrafficPage } = await import('../pages/plans/ResetTrafficPage.tsx');
    return <ResetTrafficPage planId={planId} planName={planName} />;
  },
  orders: () => import('../pages/orders/OrderListPage.tsx').then(({ OrderListPage }) => <OrderListPage />),
  invite: async () => {
    const { InviteCommissionPage } = await import('../pages/invite/InviteCommissionPage.tsx');
    return <InviteCommissionPage />;
  },
  share: async () => {
    const { ShareFriendPage } = await import('../pages/invite/ShareFriendPage.tsx');
    return <ShareFriendPage />;
  },
  tutorials: async () => {
    const { TutorialListPage } = await import('../pages/tutorials/TutorialListPage.tsx');
    return <TutorialListPage />;
  },
  about: () => import('../pages/about/XbAboutPage.tsx').then(({ XbAboutPage }) => <XbAboutPage />),
  settings: () => import('./settings/XbSettingsPage.tsx').then(({ XbSettingsPage }) => <XbSettingsPage />),
};
