#include "cameras/core/maker_claims.h"

#include "base/problem.h"

MakerClaims::Claim MakerClaims::claim(const QString &maker, const QString &road) {
    static const QHash<QString, QString> names{{"Sony", "索尼"}, {"Nikon", "尼康"}, {"Fujifilm", "富士"}};
    const std::lock_guard lock(mutex_);
    Claim holder = roads_.value(maker).lock();
    if (holder && *holder != road)
        throw Problem(names.value(maker, maker) + "相机已由另一个连接通道使用，请先断开该通道再切换", "MAKER_CLAIMED",
                      *holder);
    if (!holder) roads_[maker] = holder = std::make_shared<const QString>(road);
    return holder;
}

bool MakerClaims::isTaken(const QString &maker, const QString &road) const {
    const std::lock_guard lock(mutex_);
    const Claim holder = roads_.value(maker).lock();
    return holder && *holder != road;
}
