// live_on_phone.js ADDRESS: stays on a session's page while it is being shot, and says what it has seen so far.
const assert = require('assert');
const phones = require('../../../testing/phones/phones.js');
const [address] = process.argv.slice(2);

phones.run(phones.onPhone('old', {isWeChat: true}, async phone => {
    const {page} = phone;
    const shows = text => phone.until(text => document.body.innerText.includes(text), text);
    await page.goto(address);
    // It looks for news whenever the guest comes back to it, and so needn't be waited for.
    await page.evaluate(() => setInterval(() => document.dispatchEvent(new Event('visibilitychange')), 200));
    await shows('拍摄准备中');
    console.log('no photo yet');

    await phone.untilPictures(1);
    await shows('LIVE 直播中');
    await phone.tap('.photo');
    await shows('1 / 1');
    console.log('one photo');

    await shows('1 / 2'); // the photo that is being looked at stays
    await phone.tap('.viewer .close');
    await phone.untilPictures(2);
    console.log('two photos');

    await shows('直播已结束 · 照片均可下载');
    assert.equal(await phone.text('#count'), '已上线 2 张照片');
    await page.screenshot({path: 'live.png'});
    assert.equal(phone.fetched(new URL(address).pathname.replace('index.html', 'beauty/')).length, 2, 'each photo once');
    assert.deepEqual(phone.errors, []);
}));
